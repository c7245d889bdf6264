/*
 * Builds the small cast on a Scene: people, contacts and the group 30 days back, then the office
 * talk 20 hours back and the private one 19 hours back. Reading comes last, because it marks
 * everything up to the newest message.
 */
import type { GroupRow } from '../groups'
import type { Service } from '../service'
import { type Person, Scene } from './scene'

/** Easy to type; both know each other. */
export const DEMO_PHONES = ['0912 111 1111', '0912 222 2222'] as const

export interface SmallCast {
  scene: Scene
  sara: Person
  daniel: Person
  maryam: Person
  pair: string
  office: GroupRow
}

/** Two people to log in as, a colleague, one private chat and one group: enough for most tests, and made in a moment. */
export function seedSmall(service: Service): SmallCast {
  const scene = new Scene(service).ago(24 * 30)
  const sara = scene.person(DEMO_PHONES[0], 'سارا', 'احمدی', 'sara_ahmadi', 'معمار، و مسئول پروژه‌های استودیو کاج')
  const daniel = scene.person(DEMO_PHONES[1], 'Daniel', 'Novak', 'daniel_novak', 'Drawings, models, too much coffee')
  const maryam = scene.person('0912 333 3333', 'مریم', 'رستمی', 'maryam_rostami', 'مدیر دفتر')
  scene.contacts(sara, daniel, maryam)

  // Maryam comes first and so owns the group; Sara gets her admin role separately.
  const office = scene.group('GROUP', 'استودیو کاج', [maryam, sara, daniel], { about: 'هر چه به همهٔ دفتر مربوط است.' })
  scene.role(office, sara, 'admin')
  scene.ago(20).talk(office, [
    [maryam, 'سلام به همه. از فردا درِ پشتی ساعت هشت باز می‌شود.'],
    [daniel, 'Good, then I can bring the big model in the van.'],
    [sara, 'من هم زودتر می‌آیم کمک.'],
  ])

  const pair = scene.between(sara, daniel)
  scene.ago(19).talk(pair, [
    [daniel, 'Morning! Did the client say anything about the second floor?'],
    [sara, 'Not yet. I will call them after lunch.'],
    [daniel, 'Perfect, thanks.'],
  ])
  // For Maryam no dialog was opened in the private chat by between, and read doesn't create one.
  for (const chat of [office, pair]) for (const who of [sara, daniel, maryam]) scene.read(who, chat)
  // The scene's clock stays where the last talk ended, 18 hours and 54 minutes before the end, so
  // further messages go on from there.
  return { scene, sara, daniel, maryam, pair, office }
}
