/*
 * Writes people, groups and chats into the gateway's store, dated as if they had happened earlier.
 * A Scene wraps the real service in a copy with a clock of its own: ago sets that clock, send
 * moves it on, and whatever is handed the copy gets the scene's time from now. People come first,
 * since groups and messages need their ids, and the rows that send returns serve later calls as
 * replies, forwards or parents. The shorter ways to write a message all end in send, the one place
 * that stores it.
 */
import { encode } from '../../engine/schema/codec'
import {
  Avatar,
  type AvatarImage,
  DocumentExPhoto,
  DocumentMessage,
  type FileLocation,
  type MapValue,
  type MapValueItem,
  type MessageContentUnion,
  TextMessage,
  type WireGroupType,
} from '../../engine/schema/structs'
import { groupKey, openDialog, pairKey } from '../chats'
import { jsonMessage, readContent } from '../contents'
import type { GroupRow } from '../groups'
import { createGroup } from '../membership'
import { type MessageRow, quoteOf, storeMessage } from '../messages'
import { plainPhone } from '../phones'
import { randomLong, type Service } from '../service'

const MINUTE = 60_000

export interface Person {
  id: number
  name: string
}

interface Said {
  /** Minutes after the message before; one when nothing is said. */
  after?: number
  reply?: MessageRow
  forward?: MessageRow
  parent?: MessageRow
  ext?: MapValue
  /** Who sees it; everybody when nothing is said. */
  audience?: number
  /** Besides its writer and administrators. */
  receiver?: Person
}

/** Tells what happened before anybody logged in. It keeps its own time, which only its messages move on. */
export class Scene {
  readonly service: Service
  private time: number

  constructor(
    service: Service,
    private readonly end = service.now(),
  ) {
    this.time = end
    // Store, files and the rest stay shared with the real service; only the clock is replaced. It
    // reads the time field at each call, so later moves show through this same copy.
    this.service = { ...service, now: () => this.time }
  }

  /** What follows happened so long ago. */
  ago(hours: number): this {
    // Counted from the fixed end, not from where the scene stands, so calls don't add up: ago(20)
    // and then ago(19) lands one hour later, not 39 hours back.
    this.time = this.end - hours * 60 * MINUTE
    return this
  }

  person(phone: string | undefined, name: string, surname: string, nick: string, about?: string): Person {
    // The creation date follows the scene's clock, so call ago before this. The last visit depends
    // on the nick's length and lies 0 to 42 minutes before the end: 11 characters give 11 % 7 = 4,
    // so 28 minutes, and 14 give the end itself.
    const { id } = this.service.store.run(
      'INSERT INTO users (hash, phone, name, surname, nick, about, created, last_seen, languages) VALUES (?, ?, ?, ?, ?, ?, ?, ?, ?)',
      ...[randomLong(), phone && plainPhone(phone), name, surname, nick, about, this.time, this.end - (nick.length % 7) * 7 * MINUTE, '[]'],
    )
    return { id, name }
  }

  contacts(...people: Person[]): void {
    for (const one of people) {
      for (const other of people) {
        // Both directions are stored, so three people make six rows. Objects are compared here,
        // not ids.
        if (one !== other)
          this.service.store.run(
            'INSERT OR IGNORE INTO relations (user, other, is_contact, has_number) VALUES (?, ?, 1, 1)',
            one.id,
            other.id,
          )
      }
    }
  }

  group(
    type: WireGroupType,
    title: string,
    people: Person[],
    more: { about?: string; shortName?: string; parent?: GroupRow; ext?: MapValueItem[] } = {},
  ): GroupRow {
    // Whoever is listed first becomes the owner, so the list must not be empty.
    const [owner, ...members] = people as [Person, ...Person[]]
    const made = createGroup(this.service, {
      title,
      type,
      owner: owner.id,
      members: members.map((member) => member.id),
      parent: more.parent?.id,
      ext: more.ext && { $: 'MapValue', items: more.ext },
    })
    // Needs the id that createGroup has just given. The row returned below was made before this
    // update and doesn't reflect it; what the caller left out is stored as NULL.
    this.service.store.run(
      'UPDATE groups SET about = ?, short_name = ?, access_in_parent = ? WHERE id = ?',
      ...[more.about, more.shortName, more.parent !== undefined, made.id],
    )
    return made
  }

  role(group: GroupRow, person: Person, role: 'admin' | 'guest' | 'moderator'): void {
    // A column name can't be bound like a value, so the role becomes part of the statement, and
    // its type limits it to three words. For somebody who isn't a member no row matches, and
    // nothing is reported.
    this.service.store.run(`UPDATE members SET is_${role} = 1 WHERE grp = ? AND user = ?`, group.id, person.id)
  }

  between(a: Person, b: Person): string {
    const key = pairKey(a.id, b.id)
    for (const side of [a, b]) openDialog(this.service, side.id, key)
    return key
  }

  send(
    chat: string | GroupRow,
    who: Person,
    content: MessageContentUnion,
    { after = 1, reply, forward, parent, ext, audience, receiver }: Said = {},
  ): MessageRow {
    // Moves on before the message is stored, and stops at the end. After ago(1), with two minutes
    // between messages, the 30th reaches the end and all later ones share that time.
    this.time = Math.min(this.time + after * MINUTE, this.end)
    const source = reply ?? forward
    return storeMessage(this.service, typeof chat === 'string' ? chat : groupKey(chat.id), {
      sender: who.id,
      content,
      parent: parent && BigInt(parent.rid),
      quote: source && quoteOf(this.service, source, forward !== undefined),
      ext,
      audience,
      receiver: receiver?.id,
    })
  }

  sendOn(chat: string | GroupRow, who: Person, source: MessageRow): MessageRow {
    return this.send(chat, who, readContent(source.content), { forward: source })
  }

  say(chat: string | GroupRow, who: Person, text: string, said?: Said): MessageRow {
    return this.send(chat, who, TextMessage({ text }), said)
  }

  /** An item of a group's work. */
  item(group: GroupRow, who: Person, dataType: string, data: object, parent?: MessageRow, audience?: number): MessageRow {
    return this.send(group, who, jsonMessage(JSON.stringify({ dataType, data })), {
      ...(parent && { parent }),
      ...(audience !== undefined && { audience }),
    })
  }

  /** A whole conversation: who speaks, and what. */
  talk(chat: string | GroupRow, lines: [Person, string][], every = 2): MessageRow[] {
    // The first line waits as well: after ago(20) a talk begins 19 hours and 58 minutes before the
    // end.
    return lines.map(([who, text]) => this.say(chat, who, text, { after: every }))
  }

  /** Up to where somebody has read; without a message all of it. */
  read(who: Person, chat: string | GroupRow, upTo?: MessageRow): void {
    const key = typeof chat === 'string' ? chat : groupKey(chat.id)
    // Without a message ?3 is null and the latest date in the chat counts, so this belongs after
    // the messages; in an empty chat the mark becomes NULL. It only updates: without a dialog row
    // nothing happens.
    this.service.store.run(
      `UPDATE dialogs SET read = coalesce(?3, (SELECT max(date) FROM messages WHERE messages.chat = ?2)), received = ?4 WHERE user = ?1 AND chat = ?2`,
      ...[who.id, key, upTo?.date, this.end],
    )
  }

  photo(who: Person, name: string, picture: Picture, caption?: string): DocumentMessage {
    // The file is stored at once, but the message is only built; the caller still has to send it.
    const { fileId, accessHash } = this.service.files.add(who.id, name, picture.bytes)
    return DocumentMessage({
      ...{ fileId, accessHash, fileSize: picture.bytes.length, name, mimeType: 'image/jpeg' },
      thumb: { $: 'FastThumb', w: picture.small.width, h: picture.small.height, thumb: picture.small.bytes },
      ext: DocumentExPhoto({ w: picture.width, h: picture.height }),
      caption: caption === undefined ? undefined : TextMessage({ text: caption }),
    })
  }

  portrait(table: 'users' | 'groups', id: number, picture: Picture): void {
    const image = (fileLocation: FileLocation, { width, height, bytes }: Plain): AvatarImage => ({
      $: 'AvatarImage',
      ...{ fileLocation, width, height, fileSize: bytes.length },
    })
    const full = image(this.service.files.add(id, 'picture.png', picture.bytes), picture)
    const small = image(this.service.files.add(id, 'picture.png', picture.small.bytes), picture.small)
    // Large and full share one stored file, so a portrait takes two files, not three.
    const avatar = encode(Avatar, Avatar({ smallImage: small, largeImage: full, fullImage: full }))
    if (table === 'users') this.service.store.run('UPDATE users SET avatar = ? WHERE id = ?', avatar, id)
    else this.service.store.run('UPDATE groups SET avatar = ? WHERE id = ?', avatar, id)
  }
}

interface Plain {
  width: number
  height: number
  bytes: Uint8Array
}

export interface Picture extends Plain {
  small: Plain
}
