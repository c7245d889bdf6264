import { Api, type JsError } from '../../../api'

export interface Invited {
  /** Who could not be invited, by user id. */
  refused: number[]
  /** The group's administrators have blocked some of them. */
  hasBanned: boolean
}

/** Invites everybody at once; one refusal stops nobody else. */
export async function inviteAll(gid: number, uids: readonly number[]): Promise<Invited> {
  const results = await Promise.allSettled(uids.map((uid) => Api.inviteMember(gid, uid)))
  const failures = results.flatMap((result, index) =>
    result.status === 'rejected' ? [{ uid: uids[index]!, tag: (result.reason as Partial<JsError> | undefined)?.tag }] : [],
  )
  if (failures.length > 0) console.error('Some people could not be invited', failures)
  // Somebody who has joined meanwhile doesn't count as refused.
  const refused = failures.filter(({ tag }) => tag !== 'USER_ALREADY_JOINED')
  return { refused: refused.map(({ uid }) => uid), hasBanned: refused.some(({ tag }) => tag === 'USER_IS_BANNED') }
}
