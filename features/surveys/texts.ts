/*
 * Gives surveys their wording in four languages, picked by the language the interface is set to.
 * Each text is a row of four translations under one id, and the position of a language in
 * LANGUAGES is the column read from that row, so the two must keep the same order. SurveyText is
 * derived from the table, which makes a misspelt id a type error instead of a missing label. Code
 * outside React can call surveyText directly; components can take the same function from
 * useSurveyTexts.
 */
import { useCallback } from 'react'
import { getLanguage } from '../../app/texts'

// What surveys say, in the order of these languages. General words come from the interface's own tables.
const LANGUAGES: readonly ReturnType<typeof getLanguage>[] = ['fa', 'en', 'ar', 'tr']

/**
 * The columns run fa, en, ar, tr. The satisfies clause rejects a row with three or five texts, yet
 * leaves the ids as literal keys; a Record annotation would widen them to string, and SurveyText
 * would then accept any id. The compiler can't see two translations swapped within a row, so that
 * order has to be watched by hand.
 */
const TEXTS = {
  addQuestion: ['سؤال جدید', 'New question', 'سؤال جديد', 'Yeni soru'],
  editQuestion: ['ویرایش سؤال', 'Edit question', 'تعديل السؤال', 'Soruyu düzenle'],
  questionsAmount: ['همهٔ سؤال‌ها', 'All questions', 'كل الأسئلة', 'Tüm sorular'],
  pointAmount: ['سؤال‌های امتیازی', 'Rate questions', 'أسئلة التقييم', 'Puanlama soruları'],
  choiceAmount: ['چندگزینه‌ای', 'Multiple choices', 'اختيار من متعدد', 'Çoktan seçmeli'],
  yesNoAmount: ['بله / خیر', 'Yes/no questions', 'أسئلة نعم / لا', 'Evet / hayır soruları'],
  textAmount: ['سؤال‌های تشریحی', 'Descriptive questions', 'أسئلة مقالية', 'Açık uçlu sorular'],
  start: ['شروع', 'Start', 'ابدأ', 'Başla'],
  resume: ['ادامهٔ نظرسنجی', 'Resume survey', 'متابعة الاستبيان', 'Ankete devam et'],
  exceeded: [
    'امکان ارسال نظرسنجی جدید برای شما مقدور نیست',
    'Submissions limit has been exceeded',
    'تم تجاوز الحد الأقصى للمشاركات',
    'Katılım sınırı aşıldı',
  ],
  notYet: ['زمان شروع نظرسنجی نرسیده است', 'Start time is not reached', 'لم يحن وقت بدء الاستبيان بعد', 'Başlangıç zamanı gelmedi'],
  isOver: ['زمان پایان نظرسنجی گذشته است', 'End time has been exceeded', 'انتهى وقت الاستبيان', 'Bitiş zamanı geçti'],
  isClosed: [
    'این نظرسنجی فعلاً برای اعضا باز نیست',
    'This survey is not open to members at the moment',
    'هذا الاستبيان غير متاح للأعضاء حاليًا',
    'Bu anket şu anda üyelere açık değil',
  ],
  begin: ['شروع نظرسنجی', 'Start survey', 'بدء الاستبيان', 'Anketi başlat'],
  required: ['پاسخ به این سؤال الزامی است', 'This question is required', 'هذا السؤال مطلوب', 'Bu soru zorunludur'],
  next: ['بعدی', 'Next', 'التالي', 'Sonraki'],
  previous: ['قبلی', 'Previous', 'السابق', 'Önceki'],
  finish: ['پایان نظرسنجی', 'Finish survey', 'إنهاء الاستبيان', 'Anketi bitir'],
  answer: ['پاسخ', 'Answer', 'الإجابة', 'Yanıt'],
  timeout: ['زمان انجام نظرسنجی پایان یافت', 'Survey duration limit has been exceeded', 'انتهت مدة الاستبيان', 'Anket süresi doldu'],
  questions: ['سؤال‌ها', 'Questions', 'الأسئلة', 'Sorular'],
  startPage: ['صفحهٔ شروع', 'Starting page', 'صفحة البداية', 'Başlangıç sayfası'],
  finishPage: ['صفحهٔ پایان', 'Conclusion page', 'صفحة النهاية', 'Bitiş sayfası'],
  settings: ['تنظیمات', 'Settings', 'الإعدادات', 'Ayarlar'],
  type0: ['امتیازی', 'Rate', 'تقييم', 'Puanlama'],
  type1: ['چندگزینه‌ای', 'Multiple choices', 'اختيار من متعدد', 'Çoktan seçmeli'],
  type2: ['بله یا خیر', 'Yes or no', 'نعم أو لا', 'Evet veya hayır'],
  type3: ['تشریحی', 'Descriptive', 'مقالي', 'Açık uçlu'],
  question: ['سؤال', 'Question', 'السؤال', 'Soru'],
  choices: ['گزینه‌ها', 'Choices', 'الخيارات', 'Seçenekler'],
  newChoice: ['گزینهٔ جدید', 'New choice', 'خيار جديد', 'Yeni seçenek'],
  isRequired: ['پاسخ الزامی است', 'An answer is required', 'الإجابة مطلوبة', 'Yanıt zorunlu'],
  attachment: ['عکس صفحه', 'Picture', 'صورة الصفحة', 'Sayfa resmi'],
  description: ['توضیحات', 'Description', 'الوصف', 'Açıklama'],
  duration: ['مدت', 'Duration', 'المدة', 'Süre'],
  durationHelper: [
    'صفر یعنی برای انجام نظرسنجی محدودیت زمانی وجود ندارد',
    'Zero means that there is no specific time duration for taking the survey',
    'الصفر يعني عدم وجود مدة محددة للاستبيان',
    'Sıfır, anket için belirli bir süre olmadığı anlamına gelir',
  ],
  limit: ['محدودیت تعداد پاسخ', 'Submission limit', 'الحد الأقصى للمشاركات', 'Katılım sınırı'],
  limitHint: [
    'صفر یعنی محدودیتی در تعداد پاسخ‌ها نیست',
    'Zero means there is no submission limit',
    'الصفر يعني عدم وجود حد للمشاركات',
    'Sıfır, katılım sınırı olmadığı anlamına gelir',
  ],
  usersCanFill: [
    'اعضای عادی می‌توانند در نظرسنجی شرکت کنند',
    'Normal members can take the survey',
    'يمكن للأعضاء العاديين المشاركة في الاستبيان',
    'Normal üyeler ankete katılabilir',
  ],
  startTime: ['زمان شروع نظرسنجی', 'Survey start time', 'وقت بدء الاستبيان', 'Anket başlangıç zamanı'],
  endTime: ['زمان پایان نظرسنجی', 'Survey end time', 'وقت انتهاء الاستبيان', 'Anket bitiş zamanı'],
  results: ['نتیجهٔ نظرسنجی', 'Survey result', 'نتائج الاستبيان', 'Anket sonucu'],
  noAnswers: ['هنوز پاسخی نرسیده است', 'No answers yet', 'لا توجد إجابات بعد', 'Henüz yanıt yok'],
} satisfies Record<string, readonly [string, string, string, string]>

/**
 * Follows the table: a row added above is a valid id at once, and removing one breaks at compile
 * time the callers that still name it.
 */
export type SurveyText = keyof typeof TEXTS

/**
 * For 'next' in Turkish, indexOf gives 3, and column 3 is 'Sonraki'. A language that isn't in
 * LANGUAGES gives -1, which Math.max lifts to 0, so Persian is shown. The index thus stays within
 * 0 to 3, and with rows of four the non-null assertion holds. The language is read at each call,
 * not when the module loads.
 */
export const surveyText = (id: SurveyText): string => TEXTS[id][Math.max(0, LANGUAGES.indexOf(getLanguage()))]!

/** The language stays as long as the page, so a text never changes under its reader. */
export const useSurveyTexts = (): ((id: SurveyText) => string) => useCallback(surveyText, [])
