/*
 * Gives the control kit Persian wording, once, as a side effect of being imported on a page whose
 * language is "fa". It puts a locale and a table of strings on window under two registered
 * symbols. The table is built package by package from the English one, with the Persian entries
 * laid over it, so a string without a translation stays English and a package without translations
 * is copied unchanged. On pages in other languages nothing on window is touched.
 */
import * as table from 'react-aria-components/i18n/en-US'
import { getLanguage } from '../../app/texts'

// The control kit speaks to those who listen in every language of the page but Persian. What we don't use of it stays English.

type Strings = Readonly<Record<string, string | ((values: never, numbers: never) => string)>>
// Declared as a type by mistake; it is the table itself.
const english = (table as unknown as { default: Readonly<Record<string, Strings>> }).default

/**
 * What a sentence is filled with, by name. Strings declares its parameters as never, which is why
 * functions taking these narrower types fit into the table.
 */
type Values = Record<string, string | number | boolean>
/**
 * The part of the formatter that these sentences use. Counts go through it, so their digits follow
 * the formatter; names and dates are inserted as they arrive.
 */
type Numbers = { number(value: unknown): string }

/**
 * Persian keeps the noun singular behind a number, so 1 and 5 need no separate forms.
 */
const things = ({ count }: Values, { number }: Numbers) => `${number(count)} مورد`

/**
 * Package names and keys must match the English table exactly. The merge walks the English
 * packages, so an unknown package here is dropped, and a misspelt key leaves the English sentence
 * in place.
 */
const PERSIAN: Readonly<Record<string, Strings>> = {
  '@react-aria/overlays': { dismiss: 'بستن' },
  '@react-aria/searchfield': { 'Clear search': 'پاک کردن جستجو' },
  '@react-aria/menu': { longPressMessage: 'برای باز شدن فهرست، انگشت را نگه دارید یا Alt و پیکان پایین را بزنید' },
  '@react-aria/autocomplete': { collectionLabel: 'پیشنهادها' },
  '@react-aria/gridlist': {
    hasActionAnnouncement: 'ردیف را می‌توان باز کرد',
    // The names in braces must be those that the caller passes: a missing one would be read out as
    // "undefined".
    hasLinkAnnouncement: ({ link }: Values) => `ردیف به ${link} می‌رود`,
  },
  '@react-aria/grid': {
    select: 'انتخاب',
    selectedAll: 'همه انتخاب شدند.',
    selectedItem: ({ item }: Values) => `${item} انتخاب شد.`,
    deselectedItem: ({ item }: Values) => `${item} دیگر انتخاب نیست.`,
    selectedCount: (values: Values, numbers: Numbers) => `${things(values, numbers)} انتخاب شده است.`,
    longPressToSelect: 'برای انتخاب، انگشت را نگه دارید.',
  },
  '@react-aria/calendar': {
    previous: 'قبلی',
    next: 'بعدی',
    selectedDateDescription: ({ date }: Values) => `روز انتخاب‌شده: ${date}`,
    selectedRangeDescription: ({ dateRange }: Values) => `بازهٔ انتخاب‌شده: ${dateRange}`,
    todayDate: ({ date }: Values) => `امروز، ${date}`,
    // A day that is both today and selected has a sentence of its own; it isn't put together from
    // the two beside it.
    todayDateSelected: ({ date }: Values) => `امروز، ${date}، انتخاب‌شده`,
    dateSelected: ({ date }: Values) => `${date}، انتخاب‌شده`,
    startRangeSelectionPrompt: 'برای آغاز بازه فشار دهید',
    finishRangeSelectionPrompt: 'برای پایان بازه فشار دهید',
    minimumDate: 'نخستین روز ممکن',
    maximumDate: 'آخرین روز ممکن',
    dateRange: ({ startDate, endDate }: Values) => `از ${startDate} تا ${endDate}`,
  },
  '@react-aria/combobox': {
    // An option that isn't selected adds an empty string, so its text stands alone, without a
    // trailing comma.
    focusAnnouncement: ({ optionText, isSelected }: Values) => `${optionText}${isSelected ? '، انتخاب‌شده' : ''}`,
    countAnnouncement: ({ optionCount }: Values, { number }: Numbers) => `${number(optionCount)} گزینه هست.`,
    selectedAnnouncement: ({ optionText }: Values) => `${optionText}، انتخاب‌شده`,
    buttonLabel: 'نمایش پیشنهادها',
    listboxLabel: 'پیشنهادها',
  },
  '@react-aria/dnd': {
    dragItem: ({ itemText }: Values) => `جابه‌جایی ${itemText}`,
    dragSelectedItems: (values: Values, numbers: Numbers) => `جابه‌جایی ${things(values, numbers)}`,
    dragDescriptionKeyboard: 'برای جابه‌جایی Enter را بزنید.',
    dragDescriptionKeyboardAlt: 'برای جابه‌جایی Alt و Enter را بزنید.',
    dragDescriptionTouch: 'برای جابه‌جایی دو بار ضربه بزنید.',
    dragDescriptionVirtual: 'برای جابه‌جایی فشار دهید.',
    dragDescriptionLongPress: 'برای جابه‌جایی انگشت را نگه دارید.',
    dragStartedKeyboard: 'جابه‌جایی آغاز شد. با Tab به جای تازه بروید و Enter را بزنید؛ Escape آن را لغو می‌کند.',
    dragStartedTouch: 'جابه‌جایی آغاز شد. به جای تازه بروید و دو بار ضربه بزنید.',
    dragStartedVirtual: 'جابه‌جایی آغاز شد. به جای تازه بروید و فشار دهید.',
    endDragKeyboard: 'در حال جابه‌جایی. Enter آن را لغو می‌کند.',
    endDragTouch: 'در حال جابه‌جایی. دو ضربه آن را لغو می‌کند.',
    endDragVirtual: 'در حال جابه‌جایی. فشار دادن آن را لغو می‌کند.',
    dropDescriptionKeyboard: 'برای رها کردن Enter را بزنید. Escape جابه‌جایی را لغو می‌کند.',
    dropDescriptionTouch: 'برای رها کردن دو بار ضربه بزنید.',
    dropDescriptionVirtual: 'برای رها کردن فشار دهید.',
    dropCanceled: 'جابه‌جایی لغو شد.',
    dropComplete: 'جابه‌جا شد.',
    dropIndicator: 'جای رها کردن',
    dropOnRoot: 'رها کردن در اینجا',
    dropOnItem: ({ itemText }: Values) => `رها کردن روی ${itemText}`,
    insertBefore: ({ itemText }: Values) => `پیش از ${itemText}`,
    insertBetween: ({ beforeItemText, afterItemText }: Values) => `میان ${beforeItemText} و ${afterItemText}`,
    insertAfter: ({ itemText }: Values) => `پس از ${itemText}`,
  },
  'react-aria-components': { selectPlaceholder: 'انتخاب کنید' },
}

/** The kit looks here before its own tables, and wants every one of its packages. */
if (getLanguage() === 'fa')
  Object.assign(window, {
    [Symbol.for('react-aria.i18n.locale')]: 'fa',
    [Symbol.for('react-aria.i18n.strings')]: Object.fromEntries(
      Object.entries(english).map(([name, strings]) => [name, { ...strings, ...PERSIAN[name] }]),
    ),
  })
