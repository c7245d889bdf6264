const SENTENCE_END = /[.,:;!?،؛؟…'»”]/

/** The length of an address, or of its path, without the sentence's end behind it and a bracket that was opened before it. */
export function lengthOfAddress(text: string): number {
  let unopened = text.split(')').length - text.split('(').length
  let end = text.length
  while (end > 0 && (SENTENCE_END.test(text[end - 1]!) || (text[end - 1] === ')' && unopened-- > 0))) end--
  return end
}
