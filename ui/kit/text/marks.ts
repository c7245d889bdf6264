// Marks that turn the reading direction, and characters without a width: in an address they only make it look like another one.
const MARKS = /[\u061c\u200b\u200e\u200f\u202a-\u202e\u2060-\u2069\ufeff]/g
export const withoutMarks = (address: string): string => address.replace(MARKS, '')
