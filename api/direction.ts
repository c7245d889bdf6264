const FROM_RIGHT = /[\u0590-\u08ff\ufb1d-\ufdff\ufe70-\ufefc]/
const FROM_LEFT = /[A-Za-z\u00c0-\u058f]/

/** A name that runs the other way than its sentence stands by itself there: two beside each other would change places. */
export const apart = (name: string, sentence: string): string =>
  (FROM_RIGHT.test(sentence) ? FROM_LEFT : FROM_RIGHT).test(name) ? `\u2068${name}\u2069` : name
