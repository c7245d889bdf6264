import { Api, type JsGroup, type JsUser } from '../../api'

/**
 * What a message needs to know about others. What isn't there yet is asked for, and the message is shown without it: `later`
 * gets the promise, which never rejects.
 */
export interface Lookup {
  user(uid: number): JsUser | null
  group(gid: number): JsGroup | null
  fileUrl(fileId: string, accessHash: string): string
}

const MINUTE = 60_000

interface Asked {
  at: number
  answer: Promise<unknown>
}

// One question at a time for each user, group and file; after a failure the next one a minute later.
const asked = new Map<string, Asked>()

function ask(key: string, question: () => Promise<unknown> | null): Promise<unknown> | null {
  const known = asked.get(key)
  if (known && performance.now() - known.at < MINUTE) return known.answer
  let answer: Promise<unknown>
  try {
    answer = Promise.resolve(question()).catch((error) => console.warn(`${key} can't be loaded`, error))
  } catch (error) {
    console.warn(`${key} can't be loaded`, error)
    return null
  }
  if (asked.size > 5000) asked.clear()
  asked.set(key, { at: performance.now(), answer })
  return answer
}

// The service lets addresses expire, so they are asked for again after a while; the old one is shown meanwhile.
const addresses = new Map<string, string>()

export const lookup = (later: (answer: Promise<unknown>) => void = () => {}): Lookup => {
  const wait = (answer: Promise<unknown> | null) => {
    if (answer) later(answer)
    return null
  }
  return {
    user: (uid) => (uid ? (Api.getUser(uid) ?? wait(ask(`User ${uid}`, () => Api.loadAndGetUser(uid)))) : null),
    group: (gid) => Api.getGroup(gid) ?? wait(ask(`Group ${gid}`, () => Api.loadAndGetGroup(gid))),
    fileUrl(fileId, accessHash) {
      if (!fileId || fileId === '0') return ''
      const shown = addresses.get(fileId)
      const answer = ask(`File ${fileId} ${accessHash}`, async () => {
        const url = await Api.getFileUrl(fileId, accessHash)
        if (addresses.size > 5000) addresses.clear()
        if (url) addresses.set(fileId, url)
      })
      // The same one again is no reason to draw anything anew.
      if (answer) later(answer.then(() => (addresses.get(fileId) === shown ? new Promise(() => {}) : undefined)))
      return shown ?? ''
    },
  }
}
