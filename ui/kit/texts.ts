/*
 * Gives the kit's components their own wording in the language that react-intl has set. An entry
 * of the table is either a message id, which goes through formatMessage, or four ready texts, of
 * which one is picked by its position. The hook works out that position from the locale when the
 * component renders, and returns a lookup that serves as many ids as the component needs. Since it
 * calls useIntl, it has to run below an IntlProvider and by the rules of hooks.
 */
import { useIntl } from 'react-intl'

/**
 * The order here is the column order of the four-text entries in TEXTS: fa is 0, en 1, ar 2, tr 3.
 * Swapping two codes without swapping the texts would show one language in place of another, and
 * the compiler wouldn't notice. A fifth language needs a fifth text in each of those entries and a
 * longer tuple in the satisfies clause.
 */
const languages = ['fa', 'en', 'ar', 'tr'] as const

/** What the kit's own parts say: a message id of the interface, or a text in each language. */
const TEXTS = {
  clear: 'button.clear',
  close: 'button.close',
  back: 'button.back',
  search: ['جستجو', 'Search', 'بحث', 'Ara'],
  more: ['بیشتر', 'More', 'المزيد', 'Daha fazla'],
  retry: 'button.retry',
  loading: ['در حال بارگذاری', 'Loading', 'جارٍ التحميل', 'Yükleniyor'],
  nothingFound: ['چیزی پیدا نشد', 'Nothing found', 'لا توجد نتائج', 'Sonuç bulunamadı'],
  failed: ['این بخش نمایش داده نشد', 'This part could not be shown', 'تعذّر عرض هذا القسم', 'Bu bölüm gösterilemedi'],
  showPassword: ['نمایش گذرواژه', 'Show password', 'إظهار كلمة المرور', 'Parolayı göster'],
  hidePassword: ['پنهان کردن گذرواژه', 'Hide password', 'إخفاء كلمة المرور', 'Parolayı gizle'],
  required: ['پر کردن این فیلد الزامی است', 'This field is required', 'هذا الحقل مطلوب', 'Bu alan zorunludur'],
  chooseFile: ['انتخاب فایل', 'Choose a file', 'اختيار ملف', 'Dosya seç'],
  dropFile: ['یا فایل را اینجا رها کنید', 'or drop it here', 'أو أفلته هنا', 'veya buraya bırakın'],
  play: ['پخش', 'Play', 'تشغيل', 'Oynat'],
  choosePicture: ['انتخاب عکس', 'Choose a picture', 'اختيار صورة', 'Resim seç'],
  fileRefused: [
    'این نوع فایل پذیرفته نمی‌شود',
    'This kind of file is not accepted',
    'هذا النوع من الملفات غير مقبول',
    'Bu dosya türü kabul edilmiyor',
  ],
  fileTooLarge: [
    'این فایل بزرگ‌تر از اندازهٔ مجاز است',
    'This file is larger than allowed',
    'هذا الملف أكبر من الحجم المسموح',
    'Bu dosya izin verilenden büyük',
  ],
  fileFailed: ['بارگذاری انجام نشد', 'The upload failed', 'فشل الرفع', 'Yükleme başarısız oldu'],
  mapWheel: [
    'برای بزرگ‌نمایی نقشه، Ctrl را نگه دارید و بچرخانید',
    'Hold Ctrl and scroll to zoom the map',
    'اضغط Ctrl ومرّر لتكبير الخريطة',
    'Haritayı yakınlaştırmak için Ctrl ile kaydırın',
  ],
  mapWheelMac: [
    'برای بزرگ‌نمایی نقشه، ⌘ را نگه دارید و بچرخانید',
    'Hold ⌘ and scroll to zoom the map',
    'اضغط ⌘ ومرّر لتكبير الخريطة',
    'Haritayı yakınlaştırmak için ⌘ ile kaydırın',
  ],
  mapFingers: [
    'نقشه را با دو انگشت جابه‌جا کنید',
    'Move the map with two fingers',
    'حرّك الخريطة بإصبعين',
    'Haritayı iki parmakla hareket ettirin',
  ],
  placeNumbers: [
    'عرض و طول جغرافیایی، مانند 35.70,51.39',
    'Latitude and longitude, such as 35.70,51.39',
    'خط العرض وخط الطول، مثل 35.70,51.39',
    'Enlem ve boylam, örneğin 35.70,51.39',
  ],
  placeUnclear: [
    'عرض و طول جغرافیایی را مانند 35.70,51.39 بنویسید',
    'Write latitude and longitude as in 35.70,51.39',
    'اكتب خط العرض وخط الطول مثل 35.70,51.39',
    'Enlem ve boylamı 35.70,51.39 gibi yazın',
  ],
  remove: ['حذف', 'Remove', 'إزالة', 'Kaldır'],
  choose: ['انتخاب کنید', 'Choose', 'اختر', 'Seçin'],
  today: ['امروز', 'Today', 'اليوم', 'Bugün'],
  previous: ['قبلی', 'Previous', 'السابق', 'Önceki'],
  next: ['بعدی', 'Next', 'التالي', 'Sonraki'],
  calendar: ['تقویم', 'Calendar', 'التقويم', 'Takvim'],
  year: ['سال', 'year', 'سنة', 'yıl'],
  month: ['ماه', 'month', 'شهر', 'ay'],
  day: ['روز', 'day', 'يوم', 'gün'],
  hour: ['ساعت', 'hour', 'ساعة', 'saat'],
  minute: ['دقیقه', 'minute', 'دقيقة', 'dakika'],
  and: [' و ', ' and ', ' و', ' ve '],
  noSuchDay: ['این ماه چنین روزی ندارد', 'This month has no such day', 'لا يوجد هذا اليوم في هذا الشهر', 'Bu ayda böyle bir gün yok'],
  missing: ['وارد نشده', 'Missing', 'ينقص', 'Eksik'],
  writeLike: ['این‌طور بنویسید', 'Write it like this', 'اكتبه هكذا', 'Şöyle yazın'],
  days: ['روز', 'Days', 'أيام', 'Gün'],
  hours: ['ساعت', 'Hours', 'ساعات', 'Saat'],
  minutes: ['دقیقه', 'Minutes', 'دقائق', 'Dakika'],
  lettersNotHere: [
    'بعد از این پیشوند فقط حروف انگلیسی، عدد و زیرخط می‌آید',
    'Only Latin letters, digits and underscores may follow here',
    'لا يُقبل هنا إلا الحروف اللاتينية والأرقام والشرطة السفلية',
    'Burada yalnızca Latin harfleri, rakamlar ve alt çizgi olabilir',
  ],
  noStickers: ['هنوز استیکری ندارید', 'You have no stickers yet', 'ليس لديك ملصقات بعد', 'Henüz çıkartmanız yok'],
  allReactions: ['همهٔ واکنش‌ها', 'All reactions', 'كل التفاعلات', 'Tüm tepkiler'],
  panelWidth: ['پهنای فهرست', 'Width of the list', 'عرض القائمة', 'Listenin genişliği'],
  messages: ['پیام‌ها', 'Messages', 'الرسائل', 'Mesajlar'],
  progress: ['پیشرفت', 'Progress', 'التقدّم', 'İlerleme'],
  stateSent: ['فرستاده شد', 'Sent', 'أُرسلت', 'Gönderildi'],
  stateRead: ['خوانده شد', 'Read', 'قُرئت', 'Okundu'],
  statePending: ['در حال ارسال', 'Sending', 'قيد الإرسال', 'Gönderiliyor'],
  selected: ['انتخاب‌شده', 'Selected', 'محددة', 'Seçili'],
  muted: ['بی‌صدا', 'Muted', 'مكتوم', 'Sessiz'],
  verified: ['تأییدشده', 'Verified', 'موثّق', 'Doğrulanmış'],
  emoji: ['ایموجی', 'Emoji', 'رموز تعبيرية', 'Emoji'],
  stickers: ['استیکر', 'Stickers', 'ملصقات', 'Çıkartmalar'],
} satisfies Record<string, string | readonly [string, string, string, string]>

/**
 * The table is checked with satisfies and not given a Record type, so its keys stay literal. An id
 * that isn't in the table is therefore a compile error; with a Record annotation this type would
 * be plain string.
 */
export type KitText = keyof typeof TEXTS

/** The kit's texts in the language of the texts around them. */
export function useKitTexts(): (id: KitText) => string {
  const intl = useIntl()
  // Only the first two letters of the locale count, so "en-US" becomes "en" and column 1. For a
  // language outside the list, such as "de", indexOf gives -1, which Math.max raises to 0, the
  // Persian column. The cast only satisfies indexOf's parameter type; it checks nothing.
  const column = Math.max(0, languages.indexOf(intl.locale.slice(0, 2) as (typeof languages)[number]))
  // This is a new function at each render, so an effect or memo that lists it as a dependency runs
  // again each time.
  return (id) => {
    const text = TEXTS[id]
    // A string is a key for formatMessage: "clear" looks up "button.clear". A tuple is read
    // directly: "search" under "tr" gives column 3, "Ara". Its text comes back untouched, so the
    // spaces around the entry "and" survive for joining words.
    return typeof text === 'string' ? intl.formatMessage({ id: text }) : text[column]!
  }
}
