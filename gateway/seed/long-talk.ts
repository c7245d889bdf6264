/*
 * Plays a fixed script into a chat that already exists, and keeps every returned row in a list
 * that runs parallel to the script. Replies and reactions find their rows by position in that
 * list, so inserting or removing a line shifts what they point at. After the script come a
 * picture, a deleted message, the picture sent on and a farewell. Reactions and read marks go
 * last, since they need the rows before them.
 */
import type { MessageRow } from '../messages'
import { landscape, MORNING } from './pictures'
import type { Person, Scene } from './scene'

// Two colleagues over two days; long enough for several pages of history.
const LINES = `
d Are you at the gallery already?
s Just arrived. The floor is older than I remembered.
d Good old or bad old?
s Good old. Wide boards, some of them creak.
d Then we put the heavy model near the wall.
s Yes. The wall is 6.40 by the way, not 6.20.
d Twenty centimetres for free!
s Don’t tell Omid, he will fill them with steel.
d 😂
s Can you check whether the display case fits through the door?
d Which door, street or yard?
s Yard. The street door has a step.
d The case is 92 wide. Yard door?
s 96.
d Then it fits, but take the handles off.
s Noted.
d What about power?
s Two sockets on the left, none on the right.
d I have a 10 m cable, flat, white.
s You are a treasure.
d I am a man with too many cables.
s The owner asks how loud we will be on opening night.
d Talking loud. No music.
s He prefers “no music” in writing.
d Then write it: no music. 🎻 maybe?
s No violin either.
d Fine. Did Negar decide on the poster?
s Sunset. It looks great in large.
d How large?
s A0, two of them. One for the window.
d Then the window needs light from inside.
s Exactly my thought.
d I will ask Elif for the small lamps.
s She has them in the van, I think.
d The green van or the van that works?
s 😄 the second one.
d When do you come back?
s Around four. Traffic permitting.
d Coffee will be ready at four. Traffic permitting.
s How is the terrace model?
d Railings today, trees tomorrow.
s Please make the trees smaller than last time.
d They were proud trees.
s They were taller than the library.
d Artistic freedom.
s Scale 1:50, Daniel.
d All right, all right. Small, humble trees.
s Thank you. Laura comes on Wednesday to have a look.
d At eleven?
s Half past ten.
d Then I glue faster.
s Glue well, not fast.
d That should be on our door.
s It will be on your birthday card.
d Oh, before I forget: the lamp plan is in the folder.
s Got it. Row B is too close to the case, no?
d You are right. I move it 30 cm back.
s Perfect.
d Anything else for today?
s Only this: well done, both days.
`

/** Lines that answer an earlier one. */
const REPLIES: Record<number, number> = { 14: 13, 29: 27, 56: 54 }

/**
 * The chat is given by its key as a string, which also goes straight into the SQL below. Both
 * people should belong to it already, as nothing here adds them.
 */
export function longTalk(scene: Scene, chat: string, sara: Person, daniel: Person): void {
  const { store } = scene.service
  const said: MessageRow[] = []
  scene.ago(12)
  // Trimming removes the line breaks at both ends of the template, so position 0 is the first
  // spoken line; without it every position in REPLIES would be off by one. The 60 lines get
  // positions 0 to 59.
  for (const [at, line] of LINES.trim().split('\n').entries()) {
    // A line is one letter, a space and the text. An s means Sara and anything else counts as
    // Daniel; slice(2) then drops the letter and the space.
    const who = line[0] === 's' ? sara : daniel
    const reply = said[REPLIES[at] ?? -1]
    // Positions 19, 39 and 59 use 45 for after, the others 3, which breaks the talk into stretches
    // of twenty lines. Over the whole script that adds up to 57 × 3 + 3 × 45 = 306.
    said.push(scene.say(chat, who, line.slice(2), { after: at % 20 === 19 ? 45 : 3, ...(reply && { reply }) }))
  }
  // The row is kept because it is sent on, reacted to and used as the end of Sara's reading
  // further down.
  const hall = scene.send(chat, sara, scene.photo(sara, 'hall.png', landscape(960, 640, MORNING, 6), 'The view from the yard, by the way.'))
  const slip = scene.say(chat, daniel, 'Wrong window, sorry!')
  // The row stays in the table with its flag set and its text emptied, so the history still has a
  // deleted message at this place.
  store.run("UPDATE messages SET is_deleted = 1, text = '' WHERE chat = ? AND rid = ?", chat, slip.rid)
  scene.sendOn(chat, daniel, hall)
  scene.say(chat, daniel, 'See you tomorrow!', { after: 20 })
  // The const assertion keeps each entry a tuple, so that row, who and code have their own types.
  // The positions must exist in the script, or reading rid below would throw.
  for (const [row, who, code] of [
    [said[7], sara, '👍'],
    [said[50], daniel, '❤️'],
    [hall, daniel, '👍'],
  ] as const) {
    store.run('INSERT INTO reactions (chat, rid, code, user) VALUES (?, ?, ?, ?)', chat, row!.rid, code, who.id)
  }
  scene.read(daniel, chat)
  // Sara's mark names the picture, so the deleted message, the picture sent on and the farewell
  // all come after it.
  scene.read(sara, chat, hall)
}
