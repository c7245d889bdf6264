/**
 * How a name in one line is cut off. A browser cuts what is drawn last, and in a name of two scripts that is its middle; there it is cut
 * between letters, without the "…".
 */
export const cutOff = (name: string): string =>
  /\p{Script=Arabic}/u.test(name) && /\p{Script=Latin}/u.test(name) ? 'block h-[1lh] overflow-hidden break-all' : 'truncate'
