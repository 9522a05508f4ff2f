// Both processes have it; the shared types know neither.
declare const URL: { new (address: string): { hostname: string }; canParse(address: string): boolean };

const LOOPBACK_HOSTS = ['localhost', '127.0.0.1', '[::1]'];

/** Whether what is sent to this address stays on this computer. */
export const isLoopbackUrl = (address: string): boolean =>
  URL.canParse(address) && LOOPBACK_HOSTS.includes(new URL(address).hostname);
