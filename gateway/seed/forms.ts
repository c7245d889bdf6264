/*
 * Seeds a table of places, a leave request form with answers and talk, and a short lunch survey
 * with three submissions. seedForms runs the three in turn, and both groups carry their layout as
 * JSON settings attached when the group is made. Answers refer back to that layout by field tag,
 * question id and choice id, so a renamed id must be changed in both places. Dates depend on the
 * scene's clock, which scene.ago moves before each batch.
 */
import { MapValueItem, StringValue } from '../../engine/schema/structs'
import { WITH_ADMINS } from '../messages'
import type { Person, Scene } from './scene'

/**
 * Lets a seeder name exactly the people it uses, so leaving one out of the call is a type error.
 */
type Team<Name extends string> = Record<Name, Person>

/**
 * In milliseconds, the unit of the dates worked out from service.now().
 */
const DAY = 86_400_000
const COUNTRY = 103

/**
 * The value is stored as JSON text. A field that is itself stringified, such as `display` below,
 * is therefore encoded twice and has to be parsed twice.
 */
const setting = (key: string, value: object) => MapValueItem({ key, value: StringValue({ text: JSON.stringify(value) }) })

/** An office's request for leave, filled in by a few people, and a survey about lunch. */
export function seedForms(scene: Scene, team: Team<'sara' | 'daniel' | 'maryam' | 'omid' | 'negar' | 'pooya'>): void {
  seedDivisions(scene)
  seedLeave(scene, team)
  seedSurvey(scene, team)
}

/**
 * Writes a tree of places, parents before children, because each child row needs the id that add
 * returns. Generated ids start at 201, clear of the fixed country id 103.
 */
function seedDivisions({ service }: Scene): void {
  let id = 200
  // The default `++id` runs only when no id is given, so the country uses up no number. The first
  // province gets 201, its first township 202, that township's cities 203 and 204, and the next
  // township 205.
  const add = (level: number, parent: number | null, value: string, own = ++id) => {
    service.store.run('INSERT INTO divisions (id, level, parent, value) VALUES (?, ?, ?, ?)', own, level, parent, value)
    return own
  }
  add(1, null, 'ایران', COUNTRY)
  const places: Record<string, Record<string, string[]>> = {
    تهران: { تهران: ['تهران', 'بومهن'], شمیرانات: ['تجریش', 'لواسان'], دماوند: ['دماوند', 'رودهن'] },
    اصفهان: { اصفهان: ['اصفهان', 'خوراسگان'], کاشان: ['کاشان', 'قمصر'] },
    فارس: { شیراز: ['شیراز', 'صدرا'], مرودشت: ['مرودشت'] },
    گیلان: { رشت: ['رشت', 'خمام'], لاهیجان: ['لاهیجان'] },
  }
  for (const [province, townships] of Object.entries(places)) {
    const inProvince = add(2, COUNTRY, province)
    for (const [township, cities] of Object.entries(townships)) {
      const inTownship = add(3, inProvince, township)
      // Cities are stored as level 5 directly under a level 3 township; no row here has level 4.
      for (const city of cities) add(5, inTownship, city)
    }
  }
}

function seedLeave(
  scene: Scene,
  { sara, daniel, maryam, omid, negar, pooya }: Team<'sara' | 'daniel' | 'maryam' | 'omid' | 'negar' | 'pooya'>,
) {
  // Shows the destination field for business trips only. The constant must equal the third option
  // of f2 letter for letter, and the formula must name the condition's id.
  const isTrip = { conditions: [{ id: 'FDCI1', fieldTag: 'f2', operator: 'EQUAL', constant: 'سفر کاری' }], formula: 'FDCI1' }
  const leave = scene.ago(24 * 40).group('FORM', 'درخواست مرخصی', [maryam, sara, daniel, omid, negar, pooya], {
    about: 'مرخصی و سفر کاری را دست‌کم دو روز زودتر اینجا ثبت کنید.',
    ext: [
      setting('meta-pages', [{ tag: 'p1' }, { tag: 'p2' }]),
      setting('meta-schema', [
        {
          tag: 'f1',
          type: 15,
          title: 'تا یک روز کاری بعد پاسخ می‌گیرید. For trips, please add the receipts here too.',
          color: '#e1f5fe',
          pageTag: 'p1',
        },
        {
          tag: 'f2',
          type: 9,
          title: 'نوع درخواست',
          options: ['مرخصی روزانه', 'مرخصی ساعتی', 'سفر کاری'],
          required: true,
          inSummary: true,
          pageTag: 'p1',
        },
        { tag: 'f3', type: 7, title: 'از تاریخ', required: true, inSummary: true, pageTag: 'p1' },
        { tag: 'f4', type: 3, title: 'چند روز؟', hint: 'برای مرخصی ساعتی صفر بنویسید', required: true, inSummary: true, pageTag: 'p1' },
        {
          tag: 'f5',
          type: 21,
          title: 'مقصد',
          display: JSON.stringify({ township: true, city: true }),
          displayConditions: JSON.stringify(isTrip),
          pageTag: 'p1',
        },
        { tag: 'f6', type: 18, title: 'چه کسی کارهایتان را پیش می‌برد؟', ext: { maxUserCount: '1' }, pageTag: 'p2' },
        { tag: 'f7', type: 2, title: 'توضیح', ext: { maxValidation: '500' }, pageTag: 'p2' },
        { tag: 'f8', type: 13, title: 'پیوست', ext: { maxFileCount: '3', fileSizeLimit: '5242880' }, pageTag: 'p2' },
        {
          tag: 'f9',
          type: 11,
          title: 'موافقت مدیر',
          positiveText: 'بله',
          negativeText: 'خیر',
          forAdmin: true,
          inSummary: true,
          pageTag: 'p2',
        },
        { tag: 'f10', type: 26, title: 'شمارهٔ پیگیری', ext: { seed: '1400', step: '1' }, pageTag: 'p2' },
      ]),
      setting('meta-settings', { editable_by_users: true, deletable_by_users: false, submission_limit: 0 }),
    ],
  })
  scene.role(leave, sara, 'admin')
  // Read while the scene stands 40 days back, so the f3 offsets count from there: 33 days on is
  // about a week before the present, and 45 days on is about five days ahead.
  const now = scene.service.now()
  let num = 0
  // Files one request under the next number and turns the answers into tag and value pairs. Every
  // value is a string, even numbers, dates in milliseconds and the list of user ids in f6. Returns
  // the item so that messages can hang from it.
  const ask = (who: Person, answers: Record<string, string>) =>
    scene.item(
      leave,
      who,
      'wg_form',
      { num: ++num, content: { fields: Object.entries(answers).map(([tag, value]) => ({ tag, value })) } },
      undefined,
      WITH_ADMINS,
    )
  scene.ago(24 * 9)
  ask(omid, { f2: 'مرخصی روزانه', f3: `${now + 33 * DAY}`, f4: '2', f6: `[${pooya.id}]`, f7: 'عروسی خواهرم در رشت است 🎉', f9: 'بله' })
  scene.ago(24 * 4)
  const trip = ask(daniel, {
    f2: 'سفر کاری',
    f3: `${now + 45 * DAY}`,
    f4: '3',
    f6: `[${sara.id}]`,
    f7: 'Site visit in Isfahan, two nights.',
  })
  scene.ago(20)
  // The 0 days follow the hint on f4, which asks for zero when the leave is by the hour.
  ask(negar, { f2: 'مرخصی ساعتی', f3: `${now + 40 * DAY}`, f4: '0', f7: 'نوبت دندان‌پزشکی دارم، از ساعت ۱۴.' })
  // Three requests were numbered 1 to 3, so the counter becomes 3. It has to run after the last
  // ask, or the stored counter would fall behind the numbers in use.
  scene.service.store.run('UPDATE groups SET counter = ? WHERE id = ?', num, leave.id)
  // Hangs from Daniel's trip, 60 hours back and so later than the request at 96. Both messages
  // carry the same audience as the request itself.
  scene.ago(60).say(leave, maryam, 'بلیت قطار یا ماشین دفتر؟', { parent: trip, audience: WITH_ADMINS, receiver: daniel })
  scene.say(leave, daniel, 'Train, please. I will bring the models in two boxes.', { parent: trip, audience: WITH_ADMINS })
  for (const who of [sara, daniel, maryam]) scene.read(who, leave)
}

function seedSurvey(
  scene: Scene,
  { sara, daniel, maryam, omid, negar, pooya }: Team<'sara' | 'daniel' | 'maryam' | 'omid' | 'negar' | 'pooya'>,
) {
  const survey = scene.ago(24 * 16).group('SURVEY', 'ناهار دفتر چطور است؟', [maryam, sara, daniel, omid, negar, pooya], {
    about: 'چهار پرسش کوتاه، دو دقیقه وقت. Four short questions.',
    ext: [
      setting('meta-schema', {
        questions: [
          { id: 'q1', q_type: 0, title: 'به ناهارهای این ماه چند ستاره می‌دهید؟', isRequired: true, sort_key: 1, choices: [] },
          {
            ...{ id: 'q2', q_type: 1, title: 'کدام روز با هم غذا بخوریم؟', isRequired: true, sort_key: 2 },
            choices: ['شنبه', 'دوشنبه', 'چهارشنبه'].map((title, at) => ({ id: `c${at + 1}`, title, sortKey: at })),
          },
          { id: 'q3', q_type: 2, title: 'Would you like a vegetarian dish every day?', isRequired: false, sort_key: 3, choices: [] },
          { id: 'q4', q_type: 3, title: 'چه چیزی کم است؟', isRequired: false, sort_key: 4, choices: [] },
        ],
        start_page: { desc: 'پاسخ‌ها را فقط مدیران می‌بینند.' },
        finish_page: { desc: 'ممنون از وقتی که گذاشتید 🌱' },
        duration_limit: 0,
        submission_limit: 0,
        disabled: true,
        start_time: null,
        end_time: null,
      }),
    ],
  })
  scene.role(survey, sara, 'admin')
  // Files one submission, with each answer under the key its question type uses: a rate, a choice
  // id, a yes or no, or text. An empty text drops q4 altogether, which is allowed because that
  // question is not required.
  const answer = (who: Person, rate: string, choice: string, isYes: string, text: string) => {
    const start = scene.service.now()
    const answers = [
      { q_id: 'q1', rate },
      { q_id: 'q2', c_id: choice },
      { q_id: 'q3', is_yes: isYes },
      ...(text ? [{ q_id: 'q4', text }] : []),
    ]
    // Each sheet lasts 95 seconds from its own reading of the clock. The answers go in as a JSON
    // string inside the sheet, not as a nested list.
    const sheet = { start_time: start, end_time: start + 95_000, status: 1, answers: JSON.stringify(answers) }
    scene.item(survey, who, 'submission', sheet, undefined, WITH_ADMINS)
  }
  scene.ago(24 * 3)
  answer(omid, '4.0', 'c2', 'false', 'ماست و خیار!')
  answer(negar, '3.0', 'c3', 'true', 'سبزی تازه و نان بهتر')
  answer(pooya, '5.0', 'c2', 'false', '')
  for (const who of [sara, daniel, maryam]) scene.read(who, survey)
}
