import { getLanguage, LANGUAGE_LOCALES } from '../../../../app/texts'

type Language = keyof typeof LANGUAGE_LOCALES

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
  noDates: {
    en: 'Tasks with a start and a due date are drawn here.',
    fa: 'کارهایی که تاریخ شروع و مهلت دارند اینجا نمایش داده می‌شوند.',
    ar: 'تظهر هنا المهام التي لها تاريخ بدء وموعد نهائي.',
    tr: 'Başlangıç ve son tarihi olan görevler burada gösterilir.',
  },
} as const satisfies Record<string, Record<Language, string>>

export const ganttText = (key: keyof typeof GANTT_TEXTS): string => GANTT_TEXTS[key][getLanguage()]

/** "3 days", as the language counts them. */
export const countDays = (days: number): string =>
  new Intl.NumberFormat(LANGUAGE_LOCALES[getLanguage()], { style: 'unit', unit: 'day', unitDisplay: 'long' }).format(days)
