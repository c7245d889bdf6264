// A small office for tests: Ann is the own user, and the texts name what they were made from.
import { type Group, makeGroup } from '../model/group'
import { makeUser, type User } from '../model/user'
import * as api from '../schema'
import type { PlainContext } from './context'

/**
 * `more` is spread last, so it can replace even the id, the name and the other defaults.
 */
export const testUser = (id: number, name: string, more: Partial<api.User> = {}, full?: api.FullUser): User =>
  makeUser(api.User({ id, accessHash: 1n, name, createdDate: 0, ...more }), full)
export const testGroup = (id: number, title: string, more: Partial<api.Group> = {}, full?: api.GroupFull): Group =>
  makeGroup(api.Group({ id, accessHash: 1n, title, ...more }), full)
export const avatarRecord = (fileId: bigint): api.Avatar =>
  api.Avatar({
    smallImage: api.AvatarImage({ fileLocation: api.FileLocation({ fileId, accessHash: 1n }), width: 1, height: 1, fileSize: 1 }),
  })

/**
 * The own uid is fixed at 1, whoever is in `users`; a test that needs the own user to be known
 * must pass one with that uid.
 */
export function testContext(users: readonly User[], groups: readonly Group[] = []): PlainContext {
  return {
    ownUid: 1,
    user(uid) {
      const user = users.find((one) => one.uid === uid)
      // An unknown uid gives undefined. Only uid 2 is a contact, and as the presence state isn't
      // 1, `toUser` shows people as not online unless they are bots.
      return user && { user, isContact: uid === 2, presence: { state: 2, lastSeen: 60 } }
    },
    group(gid) {
      const group = groups.find((one) => one.gid === gid)
      return group && { group, onlineCount: 0 }
    },
    fileUrl: (file) => `/files/${file.fileLocation.fileId}`,
    isNotificationsEnabled: () => true,
    // A fixed locale keeps the order of names the same on machines with other settings.
    compareNames: (one, other) => one.localeCompare(other, 'en'),
    texts: {
      // Texts show as their own keys, except the separator, which has to read like one.
      getText: (key) => (key === 'language.sequence.or' ? ', ' : key),
      formatTime: (time) => `time ${time}`,
      formatRelativeTime: (time) => `ago ${time}`,
      formatFileSize: (bytes) => `${bytes} B`,
      formatPresence: ({ lastSeen }, sex) => `seen ${lastSeen} ${sex}`,
      formatGroupMembers: (count) => `${count} members`,
      formatOnlineMembers: (count) => `${count} online`,
      // `join` turns null and undefined into nothing but keeps the spaces around them. An own text
      // message gives `1 TEXT Hi 0 OTHER`, which shows each argument in its place.
      formatContentText: (sender, type, text, related, groupType) => [sender, type, text, related, groupType].join(' '),
      formatServiceMessage: (sender, content, groupType) => [sender, content.kind, groupType].join(' '),
    },
  }
}
