import { getLanguage } from '../../app/texts'

/** Some fields leave out the "+". With its country's code a number is longer than a national code of Iran, and shorter than a card's. */
const FOREIGN = /^(?:(?:\+|00(?=\d{10}))(?!98)[1-9]\d{7,14}|(?!98)[1-9]\d{10,14}|0[1-8]\d{9,10})$/
/** In Iran as many digits are a national code. */
const ARABIC = /^0[57]\d{8}$/

/** Whether digits may be a phone number from outside Iran, with the code of its country or as people write it there. */
export const isForeignPhone = (digits: string): boolean => FOREIGN.test(digits) || (getLanguage() === 'ar' && ARABIC.test(digits))
