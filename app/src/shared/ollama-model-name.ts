/** A model's name goes into addresses and requests of the local server: it may not climb out of them. */
export const isValidOllamaModelName = (name: unknown): name is string =>
  typeof name === 'string' && /^[A-Za-z0-9][A-Za-z0-9._/:-]{0,199}$/.test(name) && !/\.\.|\/\//.test(name);
