import type { AppLanguage } from '../../buildAssets'

/** What the program says when its surroundings fail it. */
export const notices: Record<AppLanguage, Record<string, string>> = {
  fa: {
    'start.failed': 'برنامه باز نشد',
    'start.failedHint': 'اتصال اینترنت را بررسی کنید و دوباره تلاش کنید.',
    'start.retry': 'تلاش دوباره',
    'storage.full': 'حافظهٔ دستگاه پر است. پیام‌های تازه نمایش داده می‌شوند، اما تا جا باز نشود روی این دستگاه ذخیره نمی‌شوند.',
    'storage.broken': 'پیام‌ها روی این دستگاه ذخیره نمی‌شوند. با پاک کردن حافظهٔ پنهان در تنظیمات معمولاً مشکل برطرف می‌شود.',
    'message.notSent': 'فرستاده نشد',
    'file.tooLarge': 'این فایل بزرگ‌تر از اندازهٔ مجاز است.',
    'file.tooLargeLimit': 'این فایل بزرگ‌تر از اندازهٔ مجاز ({limit}) است.',
  },
  en: {
    'start.failed': 'The app could not start',
    'start.failedHint': 'Check your connection and try again.',
    'start.retry': 'Try again',
    'storage.full': 'This device is out of storage. New messages are shown, but are not kept on this device until there is room.',
    'storage.broken': 'Messages can’t be kept on this device. Clearing the cache in the settings usually helps.',
    'message.notSent': 'Not sent',
    'file.tooLarge': 'This file is larger than allowed.',
    'file.tooLargeLimit': 'This file is larger than allowed ({limit}).',
  },
  ar: {
    'start.failed': 'تعذّر فتح التطبيق',
    'start.failedHint': 'تحقّق من الاتصال بالإنترنت ثم حاول مرة أخرى.',
    'start.retry': 'إعادة المحاولة',
    'storage.full': 'امتلأت ذاكرة الجهاز. تظهر الرسائل الجديدة، لكنها لا تُحفظ على هذا الجهاز حتى تتوفر مساحة.',
    'storage.broken': 'تعذّر حفظ الرسائل على هذا الجهاز. مسح الذاكرة المؤقتة من الإعدادات يحلّ المشكلة غالبًا.',
    'message.notSent': 'لم تُرسل',
    'file.tooLarge': 'هذا الملف أكبر من الحجم المسموح.',
    'file.tooLargeLimit': 'هذا الملف أكبر من الحجم المسموح ({limit}).',
  },
  tr: {
    'start.failed': 'Uygulama açılamadı',
    'start.failedHint': 'Bağlantınızı kontrol edip yeniden deneyin.',
    'start.retry': 'Yeniden dene',
    'storage.full': 'Cihazda yer kalmadı. Yeni mesajlar görünür, ancak yer açılana kadar bu cihazda saklanmaz.',
    'storage.broken': 'Mesajlar bu cihazda saklanamıyor. Ayarlardan önbelleği temizlemek genellikle sorunu çözer.',
    'message.notSent': 'Gönderilemedi',
    'file.tooLarge': 'Bu dosya izin verilenden büyük.',
    'file.tooLargeLimit': 'Bu dosya izin verilenden büyük ({limit}).',
  },
}
