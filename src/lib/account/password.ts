/**
 * Accepts only strings of 8 to 128 UTF-16 units, inclusive.
 */
export const isAcceptablePassword = (password: unknown): password is string =>
  typeof password === 'string' && password.length >= 8 && password.length <= 128
