/*
 * Finds the chart's words in the wanted language and writes counts of days. Built-in texts cover
 * the page's own languages, which the type of their table enforces, while registerGanttLocales
 * puts tables for further ones into a map shared by the whole module. ganttText asks that map
 * first, then the built-in texts, and fills placeholders last. As the lookup happens on each call,
 * a table registered later counts from the next call on.
 */
import { getLanguage, LANGUAGE_LOCALES } from '../../../../app/texts'
import type { Language } from './scale'

/** The chart's own words: they stand in its header and in what is told about a bar. */
const GANTT_TEXTS = {
  Mode: { en: 'Mode', fa: 'حالت', ar: 'الوضع', tr: 'Mod' },
  Today: { en: 'Today', fa: 'امروز', ar: 'اليوم', tr: 'Bugün' },
  Year: { en: 'Year', fa: 'سال', ar: 'سنة', tr: 'Yıl' },
  Month: { en: 'Month', fa: 'ماه', ar: 'شهر', tr: 'Ay' },
  Week: { en: 'Week', fa: 'هفته', ar: 'أسبوع', tr: 'Hafta' },
  Day: { en: 'Day', fa: 'روز', ar: 'يوم', tr: 'Gün' },
  'Half Day': { en: 'Half Day', fa: 'نیم‌روز', ar: 'نصف يوم', tr: 'Yarım Gün' },
  'Quarter Day': { en: 'Quarter Day', fa: 'ربع روز', ar: 'ربع يوم', tr: 'Çeyrek Gün' },
  Hour: { en: 'Hour', fa: 'ساعت', ar: 'ساعة', tr: 'Saat' },
  Progress: { en: 'Progress', fa: 'پیشرفت', ar: 'التقدم', tr: 'İlerleme' },
  Dates: { en: 'Dates', fa: 'تاریخ‌ها', ar: 'التواريخ', tr: 'Tarihler' },
  excluded: { en: 'excluded', fa: 'محاسبه‌نشده', ar: 'مستبعد', tr: 'hariç' },
  noDates: {
    en: 'Tasks with a start and a due date are drawn here.',
    fa: 'کارهایی که تاریخ شروع و مهلت دارند اینجا نمایش داده می‌شوند.',
    ar: 'تظهر هنا المهام التي لها تاريخ بدء وتاريخ استحقاق.',
    tr: 'Başlangıç ve bitiş tarihi olan görevler burada gösterilir.',
  },
  task_no_start_date: {
    en: 'task "{id}" doesn\'t have a start date',
    fa: 'کار «{id}» تاریخ شروع ندارد',
    ar: 'المهمة "{id}" ليس لها تاريخ بدء',
    tr: 'Görev "{id}" için bir başlangıç tarihi yok',
  },
  task_no_end_date: {
    en: 'task "{id}" doesn\'t have an end date',
    fa: 'کار «{id}» تاریخ پایان ندارد',
    ar: 'المهمة "{id}" ليس لها تاريخ انتهاء',
    tr: 'Görev "{id}" için bir bitiş tarihi yok',
  },
  task_start_after_end: {
    en: 'start of task can\'t be after end of task: in task "{id}"',
    fa: 'شروع کار «{id}» نمی‌تواند پس از پایان آن باشد',
    ar: 'لا يمكن أن يكون بدء المهمة بعد انتهائها: في المهمة "{id}"',
    tr: 'Görevin başlangıcı bitişinden sonra olamaz: "{id}" görevinde',
  },
  task_duration_too_long: {
    en: 'the duration of task "{id}" is too long (above ten years)',
    fa: 'مدت کار «{id}» بیش از حد طولانی است (بیش از ده سال)',
    ar: 'مدة المهمة "{id}" طويلة جدًا (أكثر من عشر سنوات)',
    tr: 'Görev "{id}" süresi çok uzun (on yıldan fazla)',
  },
} as const satisfies Record<string, Record<keyof typeof LANGUAGE_LOCALES, string>>

/**
 * Keyed by the language tag just as it was registered. The order of registration matters when only
 * the family of a language matches.
 */
const added = new Map<string, Readonly<Record<string, string>>>()

/** The chart's texts in further languages, by key. */
export function registerGanttLocales(tables: Readonly<Record<string, Readonly<Record<string, string>>>>): void {
  // A second table for the same language replaces the first one whole; their keys are not merged.
  for (const [language, table] of Object.entries(tables)) added.set(language, table)
}

/** The text in that language, else in one of the same family, else in English. A name that is no text of the chart stays as it is. */
export function ganttText(key: string, language: Language = null, params: Readonly<Record<string, string>> = {}): string {
  const wanted = language ?? getLanguage()
  // The part before the first hyphen is the family: "fa-IR-u-ca-persian" gives "fa", which is also
  // how the built-in texts are keyed.
  const [base = ''] = wanted.split('-')
  // Goes from the exact tag to the bare family, then to the earliest registered relative: "de-AT"
  // is served by a table for "de-DE" if neither "de-AT" nor "de" is there. Only one table is
  // chosen, so a key it lacks is not sought in other registered ones.
  const table = added.get(wanted) ?? added.get(base) ?? [...added].find(([name]) => name.startsWith(`${base}-`))?.[1]
  const own: Readonly<Record<string, string>> | undefined = (GANTT_TEXTS as Record<string, Record<string, string>>)[key]
  // A registered text wins over a built-in one, even for a language the chart already knows.
  // Falling back goes key by key, so a partial table is enough: what it leaves out comes from the
  // built-in family, then from English, then is the key itself.
  const text = table?.[key] ?? own?.[base] ?? own?.en ?? key
  // Each {name} is replaced wherever it occurs, as {id} in the reasons whose keys placeTask
  // returns. A placeholder without a parameter stays in the text.
  return Object.entries(params).reduce((filled, [name, value]) => filled.replaceAll(`{${name}}`, value), text)
}

/** "3 days", as the language counts them. */
export const countDays = (days: number, language: Language = null): string =>
  new Intl.NumberFormat(language ?? LANGUAGE_LOCALES[getLanguage()], { style: 'unit', unit: 'day', unitDisplay: 'long' }).format(days)
