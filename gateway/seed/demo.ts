/*
 * Fills the store with a sample office: its people, private chats, groups, channels and a network,
 * then money and stickers. seedDemo lays out the whole and hands larger subjects to the imported
 * seeders, passing them people and chats it has already made. All of it works on one shared scene,
 * where ago places the calls after it a number of hours back, so statements depend on the last ago
 * before them. People come first, then chats, then the lines said in them. The functions at the
 * end write rows straight to the store or go through the wallet.
 */
import { encode } from '../../engine/schema/codec'
import { type ImageLocation, StickerCollection, StickerDescriptor } from '../../engine/schema/structs'
import { pairKey } from '../chats'
import { randomLong } from '../service'
import { type AccountRow, accountsOf, move } from '../wallet'
import { seedForms } from './forms'
import { seedLearning } from './learning'
import { longTalk } from './long-talk'
import { seedMeetings } from './meetings'
import { seedCashBook, seedWork } from './money'
import { DUSK, face, landscape, MORNING, NIGHT } from './pictures'
import { seedProject } from './project'
import type { Person, Scene } from './scene'
import { seedShowcase } from './showcase'
import type { SmallCast } from './small'

/** A whole office to look around in: enough dialogs for three pages, and something of every kind. */
export function seedDemo({ scene, sara, daniel, maryam, pair, office }: SmallCast): void {
  // Called for its effect on scene, with the result dropped: the people below are made 24 * 28 =
  // 672 hours back. Later blocks set their own hour, and a call without one carries on from the
  // last one set.
  scene.ago(24 * 28)
  const omid = scene.person('0912 444 4444', 'امید', 'کاوه', 'omid_kaveh', 'سازه و محاسبات')
  const elif = scene.person('+90 532 000 1122', 'Elif', 'Aydın', 'elif_aydin', 'Interiors. İstanbul – Tehran')
  const negar = scene.person('0912 555 5555', 'نگار', 'صدر', 'negar_sadr', 'گرافیک و عکاسی')
  const thomas = scene.person('+49 151 0000 4455', 'Thomas', 'Berg', 'thomas_berg')
  const pooya = scene.person('0912 666 6666', 'پویا', 'نیک‌فر', 'pooya_nikfar', 'کارآموز')
  const hanieh = scene.person('0912 777 7777', 'هانیه', 'شریفی', 'hanieh_sharifi', 'امور مالی')
  const yusuf = scene.person('+971 50 000 7788', 'يوسف', 'حداد', 'yusuf_haddad', 'مدير الموقع')
  const babak = scene.person('0912 888 8888', 'بابک', 'یزدانی', 'babak_yazdani')
  const laura = scene.person('+44 7700 900 123', 'Laura', 'Stein', 'laura_stein', 'Client side, Riverside Library')
  const shirin = scene.person('0912 999 9999', 'شیرین', 'مرادی', 'shirin_moradi')
  const helper = scene.person(undefined, 'دستیار', 'کاج', 'tavbot', 'پرسش‌های ساده را همین‌جا بپرسید.')
  // The bot flag is set on the finished row, so this has to follow the person call that yields the
  // id. The helper has no phone number and stays out of team, which also keeps it out of every
  // group built from team.
  scene.service.store.run('UPDATE users SET is_bot = 1 WHERE id = ?', helper.id)
  // The order matters, because slices of this list build the memberships below: slice(2) starts at
  // daniel and slice(3) at omid. Put someone new at the end, or those slices will repeat or drop
  // people.
  const team = [maryam, sara, daniel, omid, elif, negar, pooya, hanieh, babak, shirin]
  scene.contacts(...team, thomas, yusuf, laura)
  scene.portrait('users', maryam.id, landscape(320, 320, MORNING, 2))
  scene.portrait('users', daniel.id, landscape(320, 320, DUSK, 4))

  // ---- People ---------------------------------------------------------------------------------------------------------
  const talk = (hours: number, other: Person, lines: [Person, string][], unread = 0) => {
    const chat = scene.between(sara, other)
    const said = scene.ago(hours).talk(chat, lines, 3)
    scene.read(other, chat)
    scene.read(sara, chat, said.at(-1 - unread))
    return said
  }
  // The hours fall from 240 here to 2 for maryam, so of these chats hers is the most recent and
  // this one the oldest.
  talk(240, helper, [[helper, 'سلام سارا! من دستیار دفترم. هر وقت خواستی بنویس.']])
  talk(200, shirin, [
    [shirin, 'سارا جان کلید انبار دست توست؟'],
    [sara, 'نه، دادم به بابک.'],
  ])
  talk(180, babak, [
    [sara, 'کلید انبار را برمی‌گردانی؟ شیرین لازم دارد.'],
    [babak, 'گذاشتم روی میزش 👍'],
  ])
  talk(150, thomas, [
    [thomas, 'Hi Sara, the steel samples left Hamburg this morning.'],
    [sara, 'Wonderful. Do you have a tracking number?'],
    [thomas, 'I will send it as soon as the carrier confirms.'],
  ])
  talk(120, yusuf, [
    [yusuf, 'صباح الخير، وصلت الرسومات الجديدة إلى الموقع.'],
    [sara, 'Thank you Yusuf. Please check axis C before pouring.'],
    [yusuf, 'أكيد، سأرسل الصور مساءً.'],
  ])
  talk(96, hanieh, [
    [hanieh, 'فاکتور چاپ‌خانه رسید؛ ۱۸٬۴۰۰٬۰۰۰ ریال. تأیید می‌کنی؟'],
    [sara, 'بله، مربوط به نمایشگاه است.'],
    [hanieh, 'ممنون، امروز پرداخت می‌شود.'],
  ])
  talk(72, pooya, [
    [pooya, 'سلام خانم احمدی، مدل سه‌بعدی پله را کجا بگذارم؟'],
    [sara, 'در پوشهٔ «نمایشگاه پاییز»، کنار نقشه‌ها.'],
    [pooya, 'چشم. تا عصر تمام می‌شود.'],
  ])
  talk(50, laura, [
    [laura, 'The board loved the reading terrace. One question: can it stay open in winter?'],
    [sara, 'Yes, with the glass doors closed it stays around 18 degrees.'],
    [laura, 'That settles it then. I will write it into the minutes.'],
  ])
  talk(30, elif, [
    [elif, 'Merhaba Sara! The fabric for the benches: green or sand?'],
    [sara, 'Sand for the terrace, green for the children’s corner.'],
    [elif, 'Love it. Ordering today.'],
  ])
  // The single line said here is kept, as the read mark for Negar is set on it further down. The
  // pictures and the answer that follow have no ago of their own and stay at this chat's 26 hours.
  const sketches = talk(26, negar, [[negar, 'سه طرح برای پوستر کشیدم. نگاه می‌کنی؟']])
  // Kept in a variable because it is used twice: Sara's answer quotes it, and it is later sent on
  // to her own chat.
  const poster = scene.send(
    scene.between(sara, negar),
    negar,
    scene.photo(negar, 'poster-1.png', landscape(960, 640, DUSK, 1), 'طرح یک: غروب'),
  )
  scene.send(scene.between(sara, negar), negar, scene.photo(negar, 'poster-2.png', landscape(640, 960, NIGHT, 3), 'طرح دو: شب'))
  scene.say(scene.between(sara, negar), sara, 'غروب خیلی خوب شده. همان را برای چاپ بفرست.', { reply: poster })
  scene.read(sara, scene.between(sara, negar))
  // Negar's mark stops at her own opening line, which comes before Sara's answer, so that answer
  // is not covered by it.
  scene.read(negar, scene.between(sara, negar), sketches[0])
  // With four lines and two unread, at(-3) is the second line, Sara's own. Both closing lines from
  // Omid stay unread.
  talk(
    5,
    omid,
    [
      [omid, 'بار برف را دوباره حساب کردم، ستون‌ها کافی‌اند.'],
      [sara, 'خبر خوبی بود، خسته نباشی.'],
      [omid, 'فقط پی محور ۳ باید ده سانت عمیق‌تر شود.'],
      [omid, 'برگهٔ محاسبات را هم می‌فرستم.'],
    ],
    2,
  )
  // Three lines and one unread: at(-2) is Sara's reply, so the request for two printed copies is
  // what waits for her.
  talk(
    2,
    maryam,
    [
      [maryam, 'جلسهٔ فردا ساعت ۱۰ شد. سالن بزرگ.'],
      [sara, 'باشد، نقشه‌ها را می‌آورم.'],
      [maryam, 'لطفاً دو نسخه چاپ کن 🙏'],
    ],
    1,
  )
  // Sara's chat with herself has the same id on both sides of the key. The between call is made
  // for its effect, ahead of the first line, and its result is not needed because the key is
  // already at hand.
  const mine = pairKey(sara.id, sara.id)
  scene.between(sara, sara)
  scene.ago(90).say(mine, sara, 'رمز در پارکینگ عوض شد؛ از نگهبانی بپرس.')
  scene.say(mine, sara, 'https://example.com/terrace-references')
  scene.sendOn(mine, sara, poster)
  scene.say(mine, sara, 'چیزی که باید برای نمایشگاه ببرم: متر، نمونهٔ پارچه، کارت‌ها')
  scene.read(sara, mine)

  longTalk(scene, pair, sara, daniel)

  // ---- Groups ---------------------------------------------------------------------------------------------------------
  for (const one of team.slice(3)) join(scene, office.id, one, maryam)
  // Comes after the loop, which is what gives Pooya a member row in this group.
  scene.role(office, pooya, 'guest')
  scene.ago(6).talk(office, [
    [hanieh, 'یادآوری: رسیدهای ماه را تا پنجشنبه به من برسانید.'],
    [elif, 'Mine are on your desk already ☕️'],
    [babak, 'آسانسور از ظهر تا ساعت دو سرویس می‌شود.'],
  ])
  // Has to follow the talk: a mark set earlier would not take in the three new lines.
  scene.read(sara, office)

  const lunch = scene.ago(60).group('GROUP', 'ناهار پنجشنبه', [babak, sara, daniel, negar, omid, shirin])
  scene.ago(27).talk(lunch, [
    [babak, 'این هفته نوبت کیست؟'],
    [negar, 'من! قرمه‌سبزی یا پاستا؟'],
    [daniel, 'Both? 😇'],
    [sara, 'قرمه‌سبزی، لطفاً.'],
  ])
  scene.read(sara, lunch)

  const critique = scene
    .ago(140)
    .group('GROUP', 'Design crit', [daniel, sara, elif, thomas, negar], { about: 'Work in progress only. Be kind, be precise.' })
  scene.ago(48).talk(critique, [
    [elif, 'The entrance still feels like a back door to me.'],
    [daniel, 'Agreed. What if the canopy starts at the street?'],
    [thomas, 'Then the steel gets lighter too.'],
  ])
  scene.read(sara, critique)

  // Maryam and Sara are named first and slice(2) adds the other eight, which makes ten members
  // with nobody twice.
  const news = scene
    .ago(300)
    .group('CHANNEL', 'خبرهای کاج', [maryam, sara, ...team.slice(2)], { about: 'خبرهای رسمی استودیو', shortName: 'kaj_news' })
  scene.portrait('groups', news.id, landscape(320, 320, NIGHT, 5))
  scene.ago(70).talk(news, [
    [maryam, 'کتابخانهٔ کنار رود به مرحلهٔ اجرا رسید. به همه تبریک می‌گوییم!'],
    [maryam, 'We are looking for a junior model maker. Tell your friends.'],
    [sara, 'نمایشگاه پاییز از اول آبان در گالری خانهٔ ما باز است.'],
  ])

  const network = scene
    .ago(320)
    .group('NETWORK', 'شبکهٔ کاج', [maryam, sara, ...team.slice(2)], { about: 'همهٔ بخش‌های دفتر در یک‌جا', shortName: 'kaj_network' })
  // Made right after its parent without a new ago, so both share the 320 hour point. The network
  // has to exist first, because its value is passed as parent.
  const site = scene.group('GROUP', 'کارگاه ساختمانی', [sara, omid, babak, maryam], { parent: network })
  scene.ago(11).talk(site, [
    [omid, 'بتن‌ریزی به شنبه افتاد، هوا بارانی است.'],
    [babak, 'پس جرثقیل را لغو می‌کنم.'],
  ])
  // The talk above moved the scene to 11 hours back, so the hour is set again. 310 and 305 both
  // lie after the network's 320, so no group is older than its parent.
  const support = scene.ago(310).group('GROUP', 'Support', [daniel, sara, hanieh], { parent: network })
  scene.ago(33).talk(support, [
    [daniel, 'The plotter is back. Please no more glossy paper in tray 2.'],
    [hanieh, 'قبول 🙂'],
  ])
  // Open to the network, but not yet joined by Sara.
  scene.ago(305).group('GROUP', 'دوچرخه‌سوارها', [negar, pooya], { parent: network, about: 'جمعه‌ها، ساعت هفت، در اصلی پارک' })
  scene.read(sara, support)

  const digest = scene.ago(280).group('CHANNEL', 'Materials digest', [elif, sara, daniel, thomas], { shortName: 'materials_digest' })
  scene.ago(100).talk(digest, [
    [elif, 'Cork is back: three suppliers that ship to Tehran and Istanbul.'],
    [elif, 'How to patch terrazzo without seeing it. https://example.com/terrazzo'],
  ])
  scene.read(sara, digest)

  const models = scene.ago(210).group('WORKGROUP', 'کارگاه ماکت', [daniel, sara, pooya, shirin], { about: 'ابزار، نوبت‌ها و سفارش‌ها' })
  scene.ago(55).talk(models, [
    [shirin, 'چوب بالسا تمام شد.'],
    [daniel, 'Ordered, arrives Monday.'],
  ])
  scene.read(sara, models)
  // Needs the models group, so it cannot move above its creation.
  seedWork(scene, models, { sara, daniel, shirin })

  scene.ago(200).group('WEBCHANNEL', 'اینترانت کاج', [sara, maryam, daniel, omid], { about: 'صفحهٔ داخلی استودیو، همین‌جا در کنار گفتگوها' })
  const football = scene.ago(190).group('GROUP', 'فوتسال سه‌شنبه‌ها', [omid, sara, daniel, babak, pooya])
  scene.ago(40).talk(football, [
    [omid, 'سالن برای ساعت ۲۰ رزرو شد.'],
    [pooya, 'من دروازه می‌ایستم.'],
  ])
  scene.read(sara, football)

  seedCashBook(scene, { sara, daniel, maryam, hanieh, pooya })
  seedProject(scene, { sara, daniel, maryam, omid, negar, pooya })
  seedMeetings(scene, { sara, daniel, maryam, omid, negar, pooya })
  seedLearning(scene, { sara, daniel, maryam, omid, negar, pooya })
  seedForms(scene, { sara, daniel, maryam, omid, negar, pooya })
  // Takes two finished groups besides the people, so both office and lunch must be in place by
  // now.
  seedShowcase(scene, [sara, maryam, daniel, omid, negar], [office, lunch])
  seedStickers(scene, [sara, daniel])
  seedMoney(scene, sara, daniel)
}

/**
 * Adds a member by hand with two rows: one in members for belonging to the group, one in dialogs
 * so that the group is in that person's list. The dialog key is the group id with a g in front, so
 * group 7 becomes g7. Both rows are needed together.
 */
function join(scene: Scene, group: number, who: Person, inviter: Person): void {
  const { store } = scene.service
  store.run('INSERT INTO members (grp, user, inviter, date) VALUES (?, ?, ?, ?)', group, who.id, inviter.id, scene.service.now())
  store.run('INSERT INTO dialogs (user, chat, is_group, peer) VALUES (?, ?, 1, ?)', who.id, `g${group}`, group)
}

function seedMoney(scene: Scene, sara: Person, daniel: Person): void {
  const { service } = scene.ago(24 * 6)
  // Takes the first account of each person and relies on there being one, as the `!` silences the
  // check for an empty list. The cast restores the pair that map widens to a plain array.
  const [saras, daniels] = [sara, daniel].map((who) => accountsOf(service, who.id)[0]!) as [AccountRow, AccountRow]
  for (const [who, first, last] of [
    [sara, 'سارا', 'احمدی'],
    [daniel, 'Daniel', 'Novak'],
  ] as const) {
    service.store.run('INSERT INTO identities (user, first, last, code) VALUES (?, ?, ?, ?)', who.id, first, last, '0012345679')
  }
  // A top-up: with no `from`, nothing is taken from another account. It goes first so that the
  // transfer below has money to draw on. Of these 40,000,000, that transfer takes 2,400,000 and
  // leaves 37,600,000.
  move(service, { to: saras, amount: 40_000_000, text: 'شارژ کیف پول', types: { to: 'DPS' } })
  scene.ago(24 * 3)
  move(service, { from: saras, to: daniels, amount: 2_400_000, text: 'ناهار پنجشنبه', types: { from: 'CWT', to: 'JID' } })
}

/**
 * Draws six faces, packs them into one collection and gives that to each owner. The files are
 * added while the pack is being built, since every image must carry the location that files.add
 * returns.
 */
function seedStickers({ service }: Scene, owners: Person[]): void {
  // Each row is emoji, skin colour, mouth and eyes. The mouth runs from 1 for the smiling faces to
  // -1 for the sad one. `as const` keeps the rows as tuples, so that face receives exact types.
  const moods = [
    ['😀', [255, 200, 60], 1, 'open'],
    ['😉', [255, 170, 90], 1, 'wink'],
    ['😌', [150, 205, 120], 0.5, 'shut'],
    ['😐', [140, 190, 230], 0, 'open'],
    ['☹️', [190, 160, 230], -1, 'open'],
    ['😴', [170, 180, 200], 0.2, 'shut'],
  ] as const
  const id = 1
  // One value goes both into the encoded pack and into the hash column of its row; drawing a
  // second one would make the two disagree.
  const hash = randomLong()
  const pack = StickerCollection({
    id,
    accessHash: hash,
    isDefault: true,
    name: 'حال و هوا',
    stickers: moods.map(([emoji, skin, mouth, eyes], at) => {
      // The face is drawn anew for each size, not scaled from one picture. Six moods at three
      // sizes make 18 files.
      const image = (size: number): ImageLocation => {
        const bytes = face(size, skin, mouth, eyes)
        return {
          $: 'ImageLocation',
          fileLocation: service.files.add(0, 'sticker.png', bytes),
          width: size,
          height: size,
          fileSize: bytes.length,
        }
      }
      return StickerDescriptor({ id: at + 1, emoji, image128: image(128), image256: image(256), image512: image(512) })
    }),
  })
  service.store.run('INSERT INTO stickers (id, hash, pack) VALUES (?, ?, ?)', id, hash, encode(StickerCollection, pack))
  for (const owner of owners) service.store.run('INSERT INTO own_stickers (user, pack, place) VALUES (?, ?, 1)', owner.id, id)
}
