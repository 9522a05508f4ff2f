/** Only web and mail addresses are opened outside: any other could start a program. */
export function outsideAddress(address: string): string {
  if (!/^(https?|mailto):/i.test(address)) throw new Error('Only web and mail addresses are opened outside');
  return new URL(address).href;
}
