/*
 * Fills the store with two courses, a forum and an exam, working only through the scene it is
 * given. The exported function runs four seeders in turn, and each creates its group first,
 * because every later call needs that group. Items come next, then messages hung under the rows
 * those items returned, where there are any, and read marks for Sara and Daniel close each part.
 * The seeders hand no rows to one another; what they share is the scene and its clock.
 */
import { BoolValue, MapValue, MapValueItem, StringValue } from '../../engine/schema/structs'
import { type MessageRow, WITH_ADMINS } from '../messages'
import type { Person, Scene } from './scene'

interface School {
  sara: Person
  daniel: Person
  maryam: Person
  omid: Person
  negar: Person
  pooya: Person
}

/** A course with sections, lessons and students, a forum, and an exam with a few answers. */
export function seedLearning(scene: Scene, people: School): void {
  seedCourse(scene, people)
  seedSecondCourse(scene, people)
  seedForum(scene, people)
  seedExam(scene, people)
}

/**
 * Returns a function that adds items to one group in the order of the calls. The counter starts at
 * the clock's time and goes up before each use: from 1000 the keys are "1001", "1002" and so on,
 * whatever the kind. Sections and lessons thus share one sequence, and a later change of the clock
 * does not disturb it. Make one per group, since a second one made at the same moment would hand
 * out the same keys. A missing description or section leaves its key out of the data altogether.
 */
const outlineOf = (scene: Scene, group: Parameters<Scene['item']>[0], who: Person) => {
  let place = scene.service.now()
  return (kind: string, title: string, description?: string, section?: MessageRow): MessageRow =>
    scene.item(group, who, kind, {
      title,
      sort_key: `${++place}`,
      ...(description && { description }),
      ...(section && { section_id: `${section.rid}` }),
    })
}

function seedCourse(scene: Scene, { sara, daniel, negar, pooya }: School): void {
  const course = scene.ago(24 * 20).group('EDUCATION', 'مدل‌سازی با دست', [sara, daniel, negar, pooya], {
    about: 'از ماکت مقوایی تا مدل نهایی، در هشت هفته',
  })
  // Kept for the whole course: the rows it returns for sections become the parents of lessons, so
  // a section has to be added before the lessons that name it.
  const add = outlineOf(scene, course, sara)
  const welcome = add('lesson', 'خوش آمدید', 'برنامهٔ دوره و وسایلی که لازم دارید')
  const paper = add('section', 'مقوا و کاغذ')
  const cut = add('lesson', 'برش تمیز', 'کاتر، خط‌کش فلزی و زیردستی', paper)
  add('lesson', 'Folding and scoring', 'When to cut halfway through', paper)
  const wood = add('section', 'Balsa and lime wood')
  // The undefined holds the place of the description, so that the section still arrives as the
  // fourth argument.
  add('lesson', 'Choosing the grain', undefined, wood)
  add('lesson', 'چسب‌ها', 'کدام چسب برای کدام چوب', wood)

  // One row per student, addressed with WITH_ADMINS. The undefined skips the optional argument
  // that stands before the audience.
  for (const student of [daniel, pooya]) scene.item(course, student, 'profile_info', {}, undefined, WITH_ADMINS)
  scene.ago(24 * 3)
  // One value serves both of Sara's messages. Daniel's question below goes without it and carries
  // the WITH_ADMINS audience instead.
  const forAll = MapValue({ items: [MapValueItem({ key: 'is-public', value: BoolValue({ value: true }) })] })
  scene.say(course, sara, 'سلام به همه. پیش از جلسهٔ اول یک کاتر نو بخرید.', { parent: welcome, ext: forAll })
  scene.say(course, sara, 'این هفته ده نوار یک‌سانتی ببرید و عکسش را همین‌جا بفرستید.', { parent: cut, ext: forAll })
  scene.say(course, daniel, 'My edges fray on the last centimetre. Blunt blade?', { parent: cut, after: 30, audience: WITH_ADMINS })
  for (const who of [sara, daniel]) scene.read(who, course)
}

/** Where Sara is asked to sign up. */
function seedSecondCourse(scene: Scene, { sara, daniel, negar }: School): void {
  const course = scene.ago(24 * 15).group('EDUCATION', 'Sketching in ten minutes', [daniel, sara, negar], {
    about: 'One small drawing a day. Bring a soft pencil.',
  })
  const add = outlineOf(scene, course, daniel)
  add('lesson', 'Day 1: your cup', 'Only outlines, no shading')
  add('lesson', 'Day 2: a chair', 'Draw the space between the legs')
  for (const who of [sara, daniel]) scene.read(who, course)
}

function seedForum(scene: Scene, { sara, daniel, maryam, omid, negar }: School): void {
  const forum = scene.ago(24 * 25).group('FORUM', 'پرسش و پاسخ فنی', [maryam, sara, daniel, omid, negar], {
    about: 'هر پرسشی که شاید فردا دیگری هم داشته باشد',
  })
  scene.role(forum, sara, 'admin')
  const add = outlineOf(scene, forum, maryam)
  // Only this row is kept from the two sections, because just one subject is filed under it. The
  // last subject names no section and so gets no section_id.
  const software = add('section', 'نرم‌افزار', 'نقشه‌کشی، مدل و رندر')
  add('section', 'Materials', 'Samples, suppliers, lessons learnt')
  const layers = add('subject', 'نام‌گذاری لایه‌ها', 'یک قاعده برای همهٔ نقشه‌ها', software)
  add('subject', 'قوانین این انجمن')
  scene.ago(40)
  scene.say(forum, omid, 'لایهٔ ستون‌ها را با S شروع کنیم یا با ST؟', { parent: layers })
  scene.say(forum, daniel, 'S- for structure, then the floor: S-02-columns.', { parent: layers, after: 12 })
  for (const who of [sara, daniel]) scene.read(who, forum)
}

function seedExam(scene: Scene, { sara, daniel, maryam, pooya }: School): void {
  // Choice ids are the question id plus a position counted from 0, while sortKey counts from 1.
  // The correct argument is such a position: for q1 it is 2, which gives "q1c2", the third choice.
  // Without choices correct_ids stays empty whatever correct says. The question's own sort_key is
  // the number after the first character of its id, so an id must be one letter and then digits,
  // or the key becomes NaN.
  const question = (id: string, q_type: number, title: string, score: number, choices: string[] = [], correct = 0) => ({
    id,
    q_type,
    title,
    score,
    choices: choices.map((text, at) => ({ id: `${id}c${at}`, sortKey: at + 1, title: text })),
    correct_ids: choices.length > 0 ? [`${id}c${correct}`] : [],
    sort_key: Number(id.slice(1)),
  })
  // The whole exam travels as JSON text in the group's ext, under meta-schema, so everything in
  // here must survive JSON.stringify.
  const definition = {
    deny_finish_result: false,
    deny_submission_result: false,
    duration_limit: 20,
    is_info_first: true,
    submission_limit: 3,
    random_question_order: false,
    show_summary_report: true,
    questions: [
      question('q1', 1, 'هنگام آتش‌سوزی کدام درِ طبقهٔ همکف باز می‌ماند؟', 2, ['درِ پشتی', 'درِ پارکینگ', 'هر دو'], 2),
      question('q2', 1, 'Who carries the key of the paint store?', 1, ['Maryam', 'Whoever opened the office', 'Nobody'], 0),
      question('q3', 2, 'بیشترین باری که بالابر می‌برد چند کیلوگرم است؟', 2),
      question('q4', 0, 'دو کار را نام ببرید که پیش از خاموش کردن کارگاه انجام می‌دهید.', 5),
    ],
    start_page: { desc: 'آزمون ایمنی کارگاه. پاسخ‌ها را پیش از پایان زمان هم می‌توانید بفرستید.' },
    finish_page: { desc: 'ممنون! نتیجه تا پایان هفته اعلام می‌شود.' },
  }
  const exam = scene.ago(24 * 9).group('EXAM', 'ایمنی کارگاه', [sara, daniel, maryam, pooya], {
    about: 'سالی یک بار، برای همه',
    ext: [MapValueItem({ key: 'meta-schema', value: StringValue({ text: JSON.stringify(definition) }) })],
  })
  // Read after the group exists. The end is computed from it, 11 minutes or 660,000 ms later,
  // without moving the clock.
  const began = scene.service.now()
  // The answers point at ids that the question helper built, so reordering choices changes what
  // Pooya answered. As it stands q1c2 matches the correct choice of q1, while q2c1 does not match
  // q2c0. Questions without choices are answered with text instead of c_id.
  scene.item(
    exam,
    pooya,
    'submission',
    {
      start_time: began,
      end_time: began + 11 * 60_000,
      status: 1,
      answers: JSON.stringify([
        { q_id: 'q1', c_id: 'q1c2' },
        { q_id: 'q2', c_id: 'q2c1' },
        { q_id: 'q3', text: '250' },
        { q_id: 'q4', text: 'برق دستگاه‌ها را قطع می‌کنم و پنجره‌ها را می‌بندم.' },
      ]),
    },
    undefined,
    WITH_ADMINS,
  )
  for (const who of [sara, daniel]) scene.read(who, exam)
}
