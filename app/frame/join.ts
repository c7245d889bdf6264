import { Api, type JsError, type JsGroup } from '../../api'
import { whenConnected, whileOnline } from '../account/online'
import { getWhitebrandValues } from '../brand'
import { checkOnline, tellFailure } from '../failures'
import { ask, type Modals } from '../modals'
import { tell, untell } from '../notices'
import { groupPath } from '../peers/routes'
import { tellAtLength } from '../refusals'
import { createValue, type Store } from '../state'
import { capital, formatText } from '../texts'

/** Anything shorter is the public name of a group. */
const INVITATION_LENGTH = 32
/** So long the question waits to know which group it is about. */
const PATIENCE = 3000
/** So long a program that has only just begun may need for its connection. */
const START = 10_000

/** An answer may take its time, and find the person at something else. */
const inform = (textId: string): void => tellAtLength(capital(formatText(textId)))

type Invited = NonNullable<Modals['confirm']['about']>

const aboutGroup = ({ name, avatar, placeholder, membersCount }: JsGroup): Invited => ({
  name,
  avatar,
  placeholder,
  members: Number(membersCount),
})

/** What a join link or the desktop program's address asks for. The person is asked before joining anything. */
export function join(token: string, navigate: (path: string) => void): Promise<void> {
  return follow(token, navigate).catch((error) => {
    console.error('The join link failed', error)
    inform('join.failed')
  })
}

async function follow(token: string, navigate: (path: string) => void): Promise<void> {
  let invited: Invited | undefined
  if (token.length < INVITATION_LENGTH) {
    const found = (await Api.findPeers(token)).find(({ peerInfo }) => peerInfo.userName?.toLowerCase() === token.toLowerCase())
    if (!found) return inform('modals.info.invalidLink')
    const { peer } = found.peerInfo
    if (peer.type === 'user') return navigate(`/im/${peer.key}`)
    const group = Api.getGroup(peer.id) ?? (await Api.loadAndGetGroup(peer.id))
    if (group.isMember || group.type === 'channel') return navigate(groupPath(group))
    invited = aboutGroup(group)
  } else {
    const { id, title, count, isRevoked } = await readInvitation(token)
    if (isRevoked) return inform('invite.errors.INVALID_INVITE_TOKEN')
    const known = id ? Api.getGroup(id) : null
    if (known?.isMember) {
      const isOpening = await ask('invite.errors.USER_ALREADY_JOINED', { about: aboutGroup(known), answerId: 'join.open' })
      return isOpening ? navigate(groupPath(known)) : undefined
    }
    if (title) invited = { name: title, members: count }
  }
  if (await ask('modals.confirm.joinGroup', { ...(invited && { about: invited }), answerId: 'joinNetwork' }))
    await goOn(joinInvited(token, navigate))
}

const joining = createValue<Promise<void> | null>(null)
/** What somebody has just agreed to join: its conversation is on its way. */
export const JoiningStore: Store<Promise<void> | null> = joining

function goOn(work: Promise<void>): Promise<void> {
  joining.set(work)
  return work
}

/** Groups that others have closed or deleted while they were still offered here. */
const closed = createValue<ReadonlySet<number>>(new Set())
export const ClosedGroupsStore: Store<ReadonlySet<number>> = closed
const CLOSED = ['GROUP_NOT_FOUND', 'NO_PERMISSION']

/** Asks whether to join a group that is in sight, and opens it then. */
export async function askToJoin(group: JsGroup, open: (group: JsGroup) => void): Promise<void> {
  if (!checkOnline()) return
  if (await ask('modals.confirm.joinGroup', { about: aboutGroup(group), answerId: 'joinNetwork' })) await goOn(joinInSight(group, open))
}

async function joinInSight(group: JsGroup, open: (group: JsGroup) => void): Promise<void> {
  try {
    await Api.joinGroup(group.id)
  } catch (error) {
    const tag = (error as Partial<JsError> | undefined)?.tag ?? ''
    // On a slow line the group is still offered after the first press.
    if (tag === 'USER_ALREADY_JOINED') return open(group)
    const isClosed = CLOSED.includes(tag)
    if (isClosed) closed.change((groups) => new Set([...groups, group.id]))
    return tellFailure(error, isClosed ? 'join.closed' : 'join.failed')
  }
  open(group)
}

/** Why somebody can't join, as far as the service tells. */
const REFUSALS = ['USER_ALREADY_JOINED', 'INVALID_INVITE_TOKEN', 'USER_IS_BANNED']

async function joinInvited(token: string, navigate: (path: string) => void): Promise<void> {
  tell('join.pending')
  const isConnected = await Promise.race([whenConnected().then(() => true), new Promise<false>((done) => setTimeout(done, START, false))])
  // Nothing is asked then: it would be done at some time later.
  if (!isConnected) {
    untell('join.pending')
    return inform('start.failedHint')
  }
  let isWaitedFor = true
  const join = async () => {
    try {
      const joined = await Api.joinGroupViaToken(token)
      if (isWaitedFor) navigate(groupPath(await Api.loadAndGetGroup(joined.id)))
      else tell('join.success')
    } catch (error) {
      console.warn('The invitation was refused', error)
      const tag = (error as Partial<JsError> | undefined)?.tag ?? ''
      const known = tag === 'USER_ALREADY_JOINED' ? await invitedGroup(token) : null
      if (known && isWaitedFor) navigate(groupPath(known))
      else inform(REFUSALS.includes(tag) ? `invite.errors.${tag}` : 'join.failed')
    } finally {
      untell('join.pending')
    }
  }
  // Where the line breaks it goes out all the same, but an answer after minutes finds the person at something else.
  await whileOnline(join())
  isWaitedFor = false
}

/** The group of an invitation that the user has followed before; null when the service doesn't tell. */
async function invitedGroup(token: string): Promise<JsGroup | null> {
  const { id } = await readInvitation(token)
  return id ? Api.loadAndGetGroup(id).catch(() => null) : null
}

/** What the service says of an invitation. Not every one tells more than the group's id. */
async function readInvitation(token: string): Promise<{ id?: number; title?: string; count?: number; isRevoked?: boolean }> {
  try {
    const invites = getWhitebrandValues().joinEndpoint.replace(/\/join$/, '/v1/groups/invites/')
    const answer = await fetch(invites + encodeURIComponent(token), { credentials: 'omit', signal: AbortSignal.timeout(PATIENCE) })
    const { group } = (await answer.json()) as { group?: { id?: unknown; title?: unknown; membersCount?: unknown } }
    return {
      isRevoked: answer.status === 404,
      id: Number(group?.id) || 0,
      ...(typeof group?.title === 'string' && { title: group.title }),
      ...(typeof group?.membersCount === 'number' && { count: group.membersCount }),
    }
  } catch (error) {
    console.warn('The invitation could not be looked up', error)
    return {}
  }
}
