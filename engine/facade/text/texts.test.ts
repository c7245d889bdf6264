/*
 * Checks the wording that createTexts gives in English, Persian, Arabic, Armenian and Turkish,
 * along with the plural rules and the Jalali calendar beneath it. All the texts are made by
 * textsIn, which fixes the clock, the own user and a small list of people, so that whole sentences
 * can be compared. Further tests compare the text files with the English one, key by key, and the
 * calendar with the one built into the platform.
 */
import { expect, test } from 'vitest'
import { createServiceContent, type ServiceContent, type ServiceKinds, serviceContent } from '../../model/content/service'
import type { ContentType, GroupType } from '../../model/enums'
import { testUser } from '../../plain/test-context'
import { setLogHandler } from '../../runtime/log'
import * as api from '../../schema'
import { createTexts, isSameLocalDay } from '.'
import english from './AppText.json'
import arabic from './AppText_Ar.json'
import persian from './AppText_Fa.json'
import armenian from './AppText_Hy.json'
import turkish from './AppText_Tr.json'
import { gregorianToJalali } from './dates'
import { pluralCategory } from './plurals'

// Drops whatever is logged while this file runs.
setLogHandler(() => {})

// Local times, so that the tests hold in every time zone.
const at = (...[year, month, ...rest]: [number, number, number, number?, number?, number?]) => new Date(year, month - 1, ...rest).getTime()
/**
 * 20 March 2024 is the first day of a Jalali year. The day before it thus belongs to the old year
 * in Persian but to the same year in English, which several tests below rely on.
 */
const NOW = at(2024, 3, 20, 15, 30)
const MINUTE = 60_000
const HOUR = 60 * MINUTE

/**
 * User 1 is the own user. The local name of user 2 has to win over his own. User 3 is named like a
 * placeholder, which shows whether a name is filled in a second time, and user 4 has a name that
 * runs from right to left.
 */
const people = [
  testUser(1, 'Ann'),
  testUser(2, 'Ben', { localName: 'Benny', sex: 'MALE' }),
  testUser(3, '{title}', { sex: 'FEMALE' }),
  testUser(4, 'سارا', { sex: 'FEMALE' }),
]
/**
 * Calendar type 0 leaves the calendar to the language; the tests use 1 for the Jalali and 2 for
 * the Gregorian one, whatever the language.
 */
const textsIn = (language: string | undefined, calendarType = 0, appName = '') =>
  createTexts({
    language,
    calendarType,
    appName,
    clock: { now: () => NOW },
    // Makes user 1 the "you" of the sentences.
    ownUid: () => 1,
    user: (uid) => people.find((user) => user.uid === uid),
  })
/** Without the marks around names of the other direction. */
const plain = (text: string | null) => (text === null ? null : text.replace(/[\u2068\u2069]/g, ''))
const en = textsIn('en-us')
const fa = textsIn('fa')
const ar = textsIn('ar')
const tr = textsIn('tr')

test('a language has its own texts or English ones, its own digits and calendar', () => {
  // No language, an empty one and one without texts fall back to English. The region in 'fa-IR'
  // and the capitals of 'AR' must not get in the way.
  const photos = [undefined, '', 'de', 'tr', 'fa-IR', 'AR', 'hy'].map((language) => textsIn(language).getText('content.photo'))
  expect(photos).toEqual(['Photo', 'Photo', 'Photo', 'Fotoğraf', 'عکس', 'صورة', 'Լուսանկար'])
  // Armenian has its own texts but keeps the Latin digits.
  const times = [en, fa, ar, textsIn('hy')].map((texts) => texts.formatTime(at(2024, 3, 20, 9, 5)))
  expect(times).toEqual(['9:05', '۹:۰۵', '٩:٠٥', '9:05'])
  // The same moment in both calendars. The year is left out, since NOW lies in the current year of
  // either.
  const dates = [en, fa, ar, tr, textsIn('fa', 2), textsIn('en', 1)].map((texts) => texts.formatDate(NOW))
  expect(dates).toEqual(['20 MARCH', '۱ فروردین', '٢٠ مارس', '20 Mart', '۲۰ مارس', '1 Farvardin'])
})

test('a missing text is told, not made up', () => {
  expect(fa.getText('no.such', ['other'])).toBeNull()
  // Every plain object inherits a property of this name, so a lookup that doesn't ask for own
  // properties would return a function here.
  expect(fa.getText('constructor')).toBeNull()
  expect(fa.getPluralText('no.such', 1)).toBeNull()
})

type Tree = { readonly [name: string]: string | Tree }
/**
 * Languages differ in the variants they need: one has a male and a female form where another has a
 * single text. Leaving these names out of the keys lets such files still compare as equal.
 */
const VARIANTS = new Set(['you', 'thee', 'alone', 'male', 'female', 'other', 'one', 'short', 'full', 'compact'])
/** Every key without its variants, and the placeholders that any of them uses. */
function keysOf(tree: Tree, prefix = '', keys = new Map<string, Set<string>>()) {
  for (const [name, value] of Object.entries(tree)) {
    // With { typing: { user: { alone: 'x', other: '{user} y' } } }, both texts end up under
    // 'typing.user.', which then has the placeholder {user}. Directly below 'content.' these names
    // are kept as keys of their own.
    const key = VARIANTS.has(name) && prefix !== 'content.' ? prefix : `${prefix}${name}.`
    // The nested call writes into the same map, so its result can be ignored. A call from outside
    // leaves the map out and gets a new one.
    if (typeof value !== 'string') keysOf(value, key, keys)
    else keys.set(key, new Set([...(keys.get(key) ?? []), ...(value.match(/\{\w+\}/g) ?? [])]))
  }
  return keys
}

test.each([
  ['Persian', persian],
  ['Arabic', arabic],
  ['Armenian', armenian],
  ['Turkish', turkish],
])('%s has every text, and no placeholder that nobody fills', (_, tree) => {
  const own = keysOf(tree)
  const model = keysOf(english)
  // Sorted, because the order within the files doesn't matter. A key too many fails just like a
  // missing one.
  expect([...own.keys()].sort()).toEqual([...model.keys()].sort())
  // A translation may do without a placeholder that the English text has, but not bring a new one.
  // The key stands on both sides so that a failure names it.
  for (const [key, placeholders] of own) expect([key, [...model.get(key)!]]).toEqual([key, expect.arrayContaining([...placeholders])])
})

// The counts sit where the rules change. Arabic takes the remainder by 100: 99 is 'many', 100
// leaves 0 and is 'other', and 103 leaves 3 and is 'few'. 'FR' is in capitals to show that the
// case of a code doesn't matter.
test.each([
  ['en', [0, 1, 2], 'other one other'],
  ['fa', [1, 2], 'other other'],
  ['ar', [0, 1, 2, 3, 11, 99, 100, 103], 'zero one two few many many other few'],
  ['ru', [1, 2, 5, 11, 12, 21, 100], 'one few many many many one many'],
  ['pl', [1, 2, 5, 12, 22], 'one few other other few'],
  ['lt', [1, 2, 10, 11, 21], 'one few other other one'],
  ['lv', [0, 11, 21], 'zero other one'],
  ['sl', [0, 1, 102, 3, 4, 5], 'other one two few few other'],
  ['ro', [0, 1, 19, 20, 101], 'few one few other few'],
  ['mt', [0, 1, 11, 20], 'few one many other'],
  ['cy', [0, 1, 2, 3, 4, 6, 7], 'zero one two few other many other'],
  ['FR', [0, 1, 2], 'one one other'],
])('%s counts %j as %s', (language, counts, categories) => {
  expect(counts.map((count) => pluralCategory(language, count)).join(' ')).toBe(categories)
})

test('the Jalali calendar agrees with the official one for a century', () => {
  expect(gregorianToJalali(2024, 3, 19)).toEqual([1402, 12, 29])
  // The platform's own Persian calendar serves as the measure. Its time zone is UTC because the
  // loop below reads its days in UTC too; a local zone could shift them by one.
  const official = new Intl.DateTimeFormat('en-u-ca-persian-nu-latn', {
    timeZone: 'UTC',
    year: 'numeric',
    month: 'numeric',
    day: 'numeric',
  })
  // The one Date object is moved on in place, and setUTCDate carries over into the next month by
  // itself. Steps of five days keep the loop short and still fall on changing days of the months,
  // from 1990 to the end of 2087.
  for (const day = new Date(Date.UTC(1990, 0, 1)); day.getUTCFullYear() < 2088; day.setUTCDate(day.getUTCDate() + 5)) {
    const [year, month, date] = gregorianToJalali(day.getUTCFullYear(), day.getUTCMonth() + 1, day.getUTCDate())
    // The formatter writes month, day and year with the era behind them, as in "12/29/1402 AP".
    expect(`${month}/${date}/${year}`).toBe(official.format(day).replace(' AP', ''))
  }
})

test('dates of other years name the year, by the calendar in use', () => {
  // In English this day shares its year with NOW, so the year is left out. By the Jalali calendar
  // it is the last day of 1402, and the year has to be named.
  const yesterday = at(2024, 3, 19)
  expect(en.formatDate(yesterday)).toBe('19 MARCH')
  expect(fa.formatDate(yesterday)).toBe('۲۹ اسفند ۱۴۰۲')
  // The constructor of Date counts months from 0, unlike the helper at, so this is January.
  expect(en.formatDate(new Date(2023, 0, 5))).toBe('5 JANUARY 2023')
  // Two minutes apart, yet on two days: the calendar decides, not the distance.
  expect(isSameLocalDay(at(2024, 3, 20, 23, 59), at(2024, 3, 21, 0, 1))).toBe(false)
})

test('lists tell how long ago something was', () => {
  // The first age is negative, a time one hour ahead, and counts as now. The second is the last
  // millisecond before minutes are told. After 24 hours the word for yesterday follows, and after
  // 48 the date.
  const ages = [-HOUR, MINUTE - 1, 5 * MINUTE, 3 * HOUR, 24 * HOUR, 48 * HOUR]
  const told = (texts: typeof en) => ages.map((age) => texts.formatRelativeTime(NOW - age))
  expect(told(en)).toEqual(['Now', 'Now', '5 min', '3 hrs', 'Yest', '18 MARCH'])
  expect(told(fa)).toEqual(['اکنون', 'اکنون', '۵ دقیقه', '۳ ساعت', 'دیروز', '۲۸ اسفند ۱۴۰۲'])
})

test('sizes are rounded down to whole units', () => {
  // 1_572_864 bytes are one and a half megabytes and become 1 MB. Gigabytes are the largest unit,
  // so five times 1024 ** 4 gives 5120 GB. As map gets the bare method, it has to work without its
  // object and to put up with the index as a further argument.
  const sizes = [-5, 1023, 1024, 1_572_864, 1024 ** 3, 5 * 1024 ** 4].map(en.formatFileSize)
  expect(sizes).toEqual(['0 B', '1023 B', '1 KB', '1 MB', '1 GB', '5120 GB'])
})

test('presence follows the age of the last visit', () => {
  // Visits are recorded in whole seconds, the times of the tests in milliseconds.
  const seen = (time: number, texts = en) => texts.formatPresence({ state: 2, lastSeen: Math.floor(time / 1000) }, 'FEMALE')
  // A lastSeen of 0 is no time but means that none is known.
  expect(seen(0)).toBe('offline')
  // One minute ahead gives an age of -60 seconds, which is below 60.
  expect(seen(NOW + MINUTE)).toBe('last seen just now')
  expect(seen(NOW - HOUR)).toBe('last seen today at 14:30')
  // 82,800 seconds are less than a day, but the visit was before midnight.
  expect(seen(NOW - 23 * HOUR)).toBe('last seen yesterday at 16:30')
  // Two days and some hours back, within the 14 days for which the time of day is still told.
  expect(seen(at(2024, 3, 18, 9, 0))).toBe('last seen 18 MARCH at 9:00')
  // Fifteen days back, so the date stands alone.
  expect(seen(at(2024, 3, 5, 9, 0))).toBe('last seen 5 MARCH')
  expect(seen(at(2024, 3, 18, 9, 0), fa)).toBe('آخرین بازدید ۲۸ اسفند ۱۴۰۲ ساعت ۹:۰۰')
  // Neither online nor away: nothing is said, even though a time is present.
  expect(en.formatPresence({ state: 0, lastSeen: 5 }, 'MALE')).toBeNull()
  // The Arabic word for "online" agrees with the sex of the person.
  expect([ar.formatPresence({ state: 1, lastSeen: 0 }, 'FEMALE'), ar.formatPresence({ state: 1, lastSeen: 0 }, 'MALE')]).toEqual([
    'متصلة الآن',
    'متصل الآن',
  ])
})

test('members are counted, and who types is named', () => {
  expect([0, 1, 12].map(en.formatGroupMembers)).toEqual(['0 members', '1 member', '12 members'])
  // The Persian noun stays the same after a number, so a single form is enough.
  expect([fa.formatGroupMembers(12), en.formatOnlineMembers(3)]).toEqual(['12 عضو', '3 online'])
  // One name takes the text for a single person, more of them the one for a list, where the last
  // name is joined by "and" instead of a comma.
  expect([['A'], ['A', 'B'], ['A', 'B', 'C']].map(en.formatTyping)).toEqual(['A is typing', 'A and B are typing', 'A, B and C are typing'])
  expect(fa.formatTyping(['علی', 'سارا', 'رضا'])).toBe('علی، سارا و رضا در حال نوشتن هستند')
  // English has no separate text for a missing name, so the usual one is left with a gap in front.
  // Arabic has one, which the next line shows.
  expect(en.formatUserTyping('')).toBe(' is typing')
  expect([ar.formatUserTyping(''), ar.formatTyping(['علي'])]).toEqual(['جارٍ الكتابة', 'علي: جارٍ الكتابة'])
  // Two names that run the other way would change places.
  expect(en.formatTyping(['سارا', 'Ali', 'علی'])).toBe('\u2068سارا\u2069, Ali and \u2068علی\u2069 are typing')
})

// The inputs are the parts of a stored summary, then come both readings. User 99 isn't among the
// people and leaves an empty name. The title of the task holds "$&", which String.replace would
// take for the matched text, and "{type}", which looks like a placeholder; both must come out as
// they went in. An unknown type gives null, whereas a kind that merely has no text gives an empty
// string.
test.each<[ContentType, string | null, sender: number, related: number, GroupType, english: string | null, persian: string | null]>([
  ['TEXT', 'hi', 2, 0, 'GROUP', 'hi', 'hi'],
  ['NONE', null, 0, 0, 'OTHER', '', ''],
  ['DOCUMENT', '', 2, 0, 'GROUP', 'Document', 'فایل'],
  ['DOCUMENT', 'a.pdf', 2, 0, 'GROUP', 'a.pdf', 'a.pdf'],
  ['STICKER', '🙂', 2, 0, 'GROUP', '🙂 Sticker', '🙂 استیکر'],
  ['TASK', 'Plan $& {type}', 2, 0, 'PROJECT', 'Task "Plan $& {type}"', 'کار «Plan $& {type}»'],
  ['ADMIN_TAG', 'CAT_OUT', 2, 0, 'FINANCE', 'Created new category', 'دستهٔ جدیدی ساخت'],
  ['TRANSACTION', '1', 2, 0, 'FINANCE', 'Finance Transaction "expense"', 'تراکنش مالی «پرداخت»'],
  ['SERVICE_CREATED', '', 1, 0, 'PROJECT', 'You created the project', 'شما پروژه را ساختید'],
  ['SERVICE_CREATED', '', 1, 0, 'CHANNEL', 'Channel created', 'کانال ایجاد شد'],
  ['SERVICE_ADD', '', 2, 1, 'NOTE', 'Benny invited you', 'Benny از شما دعوت کرد'],
  ['SERVICE_ADD', '', 2, 1, 'CHANNEL', 'Invited you', 'شما به کانال دعوت شدید'],
  ['SERVICE_KICK', '', 1, 4, 'GROUP', 'You kicked سارا', 'شما عضویت سارا را لغو کردید'],
  ['SERVICE_TITLE', 'x', 1, 0, 'CHANNEL', 'The channel name changed', 'نام کانال تغییر کرد'],
  ['SERVICE_ARCHIVED', '3', 2, 2, 'GROUP', 'Benny archived 3 item(s)', 'Benny 3 مورد را بایگانی کرد'],
  ['SERVICE_LEAVE', '', 99, 0, 'GROUP', ' left group', ' گروه را ترک کرد'],
  ['CUSTOM_JSON_MESSAGE', 'submission', 1, 0, 'FORM', 'Answered', 'پاسخ دادید'],
  ['CUSTOM_JSON_MESSAGE', 'submission', 2, 0, 'EXAM', 'Answered the exam', 'به آزمون پاسخ داد'],
  ['CUSTOM_JSON_MESSAGE', 'album', 1, 0, 'GROUP', '', ''],
  ['UNKNOWN_CONTENT', null, 1, 0, 'GROUP', null, null],
])('%s %j of %i about %i in a %s reads "%s"', (type, text, sender, related, groupType, inEnglish, inPersian) => {
  // Some rows have null for a text; the exclamation mark just quiets the type check, and the null
  // does arrive. The marks around names are taken off, as they would be invisible in the table.
  expect(plain(en.formatContentText(sender, type, text!, related, groupType))).toBe(inEnglish)
  expect(plain(fa.formatContentText(sender, type, text!, related, groupType))).toBe(inPersian)
})

/**
 * The kind comes last in the literal, so that it replaces the one from createServiceContent. The
 * cast is needed because the container doesn't match the kind.
 */
const service = <K extends keyof ServiceKinds>(kind: K, fields: Omit<ServiceKinds[K], 'compatText'>) =>
  // A test's shortcut past the records of the service.
  ({ ...createServiceContent('own text'), ...fields, kind }) as unknown as ServiceContent
/**
 * Built from a record through serviceContent, since the wording depends on the key inside the
 * extension.
 */
const setting = (key: string) =>
  serviceContent(
    api.ServiceMessage({
      text: '',
      ext: api.ServiceExChangedExt({ ext: api.MapValueItem({ key, value: api.BoolValue({ value: true }) }) }),
    }),
  )

// The new title '{name}' and the person called '{title}' meet in one row: if the finished sentence
// were filled again, one would be replaced by the other. A topic taken away reads like a changed
// one, while a photo taken away has its own text. Where English begins with another person's name,
// Arabic often puts it behind a dot at the end.
test.each<[name: string, content: ServiceContent, sender: number, GroupType, english: string, arabic: string]>([
  ['created', service('serviceGroupCreated', {}), 4, 'OTHER', 'سارا created the group', 'تم إنشاء المجموعة · سارا'],
  ['created by oneself', service('serviceGroupCreated', {}), 1, 'FORUM', 'You created the forum', 'أنشأت المنتدى'],
  ['invited', service('serviceUserInvited', { addedUid: 1 }), 2, 'GROUP', 'Benny invited you', 'تمت إضافتك إلى المجموعة · Benny'],
  ['invited to a channel', service('serviceUserInvited', { addedUid: 2 }), 1, 'CHANNEL', 'Invited Benny', 'تمت إضافة Benny إلى القناة'],
  [
    'renamed',
    service('serviceTitleChanged', { newTitle: '{name}' }),
    3,
    'GROUP',
    '{title} changed the group name to "{name}"',
    'تم تغيير اسم المجموعة إلى «{name}» · {title}',
  ],
  [
    'a topic taken away',
    service('serviceTopicChanged', { newTopic: undefined }),
    2,
    'GROUP',
    'Benny changed the group topic',
    'تم تغيير موضوع المجموعة · Benny',
  ],
  [
    'a photo taken away',
    service('serviceAvatarChanged', { newAvatar: undefined }),
    2,
    'SHOP',
    'Benny removed the shop photo',
    'تمت إزالة صورة المتجر · Benny',
  ],
  [
    'a setting with its own text',
    setting('meta-network-color'),
    2,
    'NETWORK',
    'Benny changed the network color',
    'تم تغيير لون الشبكة · Benny',
  ],
  [
    "a member's setting",
    setting('meta-member-pos_17'),
    2,
    'NETWORK',
    'Benny changed the network user position',
    'تم تغيير منصب أحد أعضاء الشبكة · Benny',
  ],
  [
    'a setting without',
    setting('meta-pinned-message'),
    2,
    'NETWORK',
    'Benny changed the network settings',
    'تم تغيير إعدادات الشبكة · Benny',
  ],
  ['a setting of a channel', setting('other'), 2, 'CHANNEL', 'The channel settings changed', 'تم تغيير إعدادات القناة'],
  ['a message pinned in a channel', setting('meta-pinned-message'), 2, 'CHANNEL', 'Benny Pinned a message', 'تم تثبيت رسالة'],
  ['anything else', createServiceContent('own text'), 2, 'GROUP', 'own text', 'own text'],
])('service message: %s', (_, content, sender, groupType, inEnglish, inArabic) => {
  // Both languages get the same content, so a difference can come from the texts alone.
  expect(plain(en.formatServiceMessage(sender, content, groupType))).toBe(inEnglish)
  expect(plain(ar.formatServiceMessage(sender, content, groupType))).toBe(inArabic)
})

test('Turkish verbs follow the person, and what stands behind a name has none', () => {
  const created = service('serviceGroupCreated', {})
  // The same event ends in "oluşturdu" for another person and in "oluşturdunuz" for the own user.
  expect(tr.formatServiceMessage(2, created, 'PROJECT')).toBe('Benny projeyi oluşturdu')
  expect(tr.formatServiceMessage(1, created, 'PROJECT')).toBe('Projeyi oluşturdunuz')
  // Who adds whom: the own user somebody else, one person another, and somebody the own user. Each
  // pair needs its own sentence.
  const added = [
    [1, 2],
    [2, 4],
    [2, 1],
  ] as const
  // The marks are left in on purpose. They enclose the Arabic name, which runs against the
  // direction of the sentence, and not "Benny".
  expect(added.map(([uid, addedUid]) => tr.formatServiceMessage(uid, service('serviceUserInvited', { addedUid }), 'GROUP'))).toEqual([
    'Benny adlı kişiyi gruba eklediniz',
    'Benny, \u2068سارا\u2069 adlı kişiyi gruba ekledi',
    'Benny sizi gruba ekledi',
  ])
  // This line may be shown behind the sender's name, so it has no verb that would have to agree
  // with the own user.
  expect(tr.formatContentText(1, 'CUSTOM_JSON_MESSAGE', 'admin_meeting', 0, 'MEETING')).toBe('Yeni toplantı')
  expect([tr.formatGroupMembers(10), tr.formatOnlineMembers(2)]).toEqual(['10 üye', '2 çevrimiçi'])
})

test('the brand names the application', () => {
  const registered = service('serviceContactRegistered', {})
  // The third argument of textsIn is the name that has to appear in the sentence.
  expect(textsIn('en', 0, 'Office').formatServiceMessage(2, registered, 'OTHER')).toBe('Benny joined Office')
  expect(fa.formatServiceMessage(1, registered, 'OTHER')).toBe('شما به تاورون پیوستید')
})
