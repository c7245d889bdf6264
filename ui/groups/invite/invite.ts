import { Api, type JsError } from '../../../api'

export interface Invited {
  /** Who could not be invited, by user id. */
  refused: number[]
  /** Why, as a text id. */
  reason: string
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
  const is = (refusal: string) => refused.some(({ tag }) => tag === refusal)
  const reason = is('NO_PERMISSION')
    ? 'invite.errors.onlyAdmins'
    : is('USER_IS_BANNED')
      ? 'invite.errors.someUsersAreBanned'
      : 'common.simpleError'
  return { refused: refused.map(({ uid }) => uid), reason }
}
