import { Api, type JsDialog, type JsGroup } from '../../../api'
import { replaceRoute } from '../../../app/account/login'
import { deleteChat } from '../../../app/chat/conversation'
import { conversations } from '../../../app/chat/dialogs'
import { checkOnline, tellFailure } from '../../../app/failures'
import { ask, openModal } from '../../../app/modals'
import { allows, changeSetting, holdsGroups, isChatType } from '../../../app/peers/group'
import { isGroupPeer, type UiPeer } from '../../../app/peers/peer'
import { personName } from '../../../app/peers/people'
import { pathWithout } from '../../../app/peers/routes'
import { capital, formatText, getFormatter, groupKind } from '../../../app/texts'
import { moneyOf } from '../../groups/manage/account'
import { isNeeded } from '../../groups/members/needed'
import type { MenuCommand } from '../../kit/components/CommandMenu'

/** Nothing is deleted without a connection: later it would also take what others write until then. The question may stand there for hours. */
const confirmEnd = async (...question: Parameters<typeof ask>): Promise<boolean> =>
  checkOnline() && (await ask(...question)) && checkOnline()

/** Nobody stays in a conversation that is gone. */
function goOut(peer: UiPeer): void {
  const path = pathWithout(peer, location.hash)
  if (path) replaceRoute(path)
}

async function remove(peer: UiPeer): Promise<void> {
  try {
    await deleteChat(peer)
    if (isGroupPeer(peer)) goOut(peer)
  } catch (error) {
    tellFailure(error)
  }
}

async function leave(peer: UiPeer): Promise<void> {
  await Api.leaveGroup(peer.id)
  goOut(peer)
  await Api.deleteChat(peer)
}

/** What becomes of all else when groups are deleted. */
const goingWith = async (groups: readonly JsGroup[]) =>
  [
    ['workOfGroup', groups.some(({ type }) => !isChatType(type) && !holdsGroups(type)) ? 1 : 0],
    ['moneyOfGroup', (await Promise.all(groups.map(({ id }) => moneyOf(id)))).reduce((sum, money) => sum + money, 0)],
    ['groupsOfNetwork', groups.some(({ type }) => type === 'network') ? 1 : 0],
  ] as const

/** The groups below those that somebody leaves: he remains a member there. */
function groupsIn(peers: readonly UiPeer[]): number {
  const above = new Set(peers.filter((peer) => isGroupPeer(peer) && !Api.getGroup(peer.id)?.canDelete).map(({ id }) => id))
  const keys = new Set(peers.map(({ key }) => key))
  return [...(conversations.getState()?.values() ?? [])].filter(
    ({ parentId, peer }) =>
      parentId !== null && above.has(parentId) && !keys.has(peer.peer.key) && Boolean(Api.getGroup(peer.peer.id)?.isMember),
  ).length
}

/** Whether nobody is left who leads the group: its owner's account is gone, and no other administrator is there. */
async function isLastLeader(group: JsGroup | null): Promise<boolean> {
  if (!group?.canEditAdmins || group.ownerId === null || !Api.getUser(group.ownerId)?.isDeleted) return false
  return isNeeded(group).catch((error) => {
    console.warn(`Nobody knows who else leads group ${group.id}`, error)
    return false
  })
}

/** What can be done with a conversation of the list. */
export function dialogCommands({ peer: { peer, title }, type, isNotificationsEnabled }: JsDialog): readonly (MenuCommand | false)[] {
  const isGroup = isGroupPeer(peer)
  const group = isGroup ? Api.getGroup(peer.id) : null
  const user = isGroup || peer.id === Api.getUid() ? null : Api.getUser(peer.id)
  return [
    {
      text: isGroup ? capital(formatText('menu.groupActions.info', groupKind(type))) : formatText('tooltip.toolbar.info'),
      icon: 'About',
      run: () => openModal('dialogInfo', { info: isGroup ? group : Api.getUser(peer.id), peer }),
    },
    {
      textId: `preferences.notifications.notification.${isNotificationsEnabled ? 'mute' : 'unmute'}`,
      icon: isNotificationsEnabled ? 'NotificationsOff' : 'Notifications',
      testId: 'toggle-notifications',
      run: () => Api.changeNotificationsEnabled(peer, !isNotificationsEnabled),
    },
    user !== null &&
      !user.isDeleted && {
        textId: user.isContact ? 'modals.dialogInfo.user.share' : 'modals.dialogInfo.user.shareUser',
        icon: 'Share',
        testId: 'share-contact',
        run: () => openModal('shareContact', { user, isContact: user.isContact }),
      },
    group?.type === 'project' &&
      // Who its administrators are is known once it was opened; its owner is known from the start.
      (group.canEditAdmins || group.canDelete) && {
        textId: 'modals.projectAdvancedOptions.showSimpleCard',
        icon: 'Eye',
        testId: 'quick-view',
        isOn: allows(group, 'meta-show-simple-card'),
        run: () => void changeSetting(group.id, 'meta-show-simple-card', !allows(group, 'meta-show-simple-card')).catch(tellFailure),
      },
    ...endingCommands(peer, title),
  ]
}

/** Clearing, deleting and leaving. `onEnd` is called once there is no conversation any more, or soon won't be. */
export function endingCommands(peer: UiPeer, title: string, onEnd = () => {}): readonly (MenuCommand | false)[] {
  const end = (work: Promise<void>) => {
    onEnd()
    void work.catch(tellFailure)
  }
  const isGroup = isGroupPeer(peer)
  const group = isGroup ? Api.getGroup(peer.id) : null
  const isOwn = group?.canDelete ?? false
  const type = group?.type ?? 'group'
  const values = { name: title, type }
  const isMember = group?.isMember ?? false
  const isSaved = !isGroup && peer.id === Api.getUid()
  const question = (act: 'clear' | 'delete') => ({
    id: `modal.confirm.${isGroup || isSaved ? 'group' : 'user'}.${act}`,
    values: { name: isSaved ? formatText('menu.savedMessages') : title },
  })
  const effects = [['justForYou', isSaved ? 0 : 1]] as const
  return [
    // Elsewhere messages are people's work: lessons, answer sheets, minutes.
    isChatType(type) && {
      textId: 'clearHistory',
      icon: 'Broom',
      startsGroup: true,
      run: async () => (await confirmEnd(question('clear'), { effects })) && Api.clearChat(peer).catch(tellFailure),
    },
    // Also what is left of a group after one was removed from it.
    (!isGroup || (group !== null && !isMember && !isOwn)) && {
      textId: 'deleteConversation',
      testId: 'delete-conversation',
      icon: 'Delete',
      isDanger: true,
      run: async () => (await confirmEnd(question('delete'), { effects })) && end(remove(peer)),
    },
    isMember &&
      !isOwn &&
      type !== 'showcase' && {
        text: formatText('menu.groupActions.leave', groupKind(type)),
        icon: 'LogOut',
        isDanger: true,
        run: async () => {
          if (!checkOnline()) return
          const effects = [['groupsKept', groupsIn([peer])] as const, ['noAdministrator', (await isLastLeader(group)) ? 1 : 0] as const]
          if (await confirmEnd({ id: 'modals.confirm.leaveSubsystem', values }, { effects })) end(leave(peer))
        },
      },
    isOwn && {
      text: formatText('menu.groupActions.delete', groupKind(type)),
      icon: 'Delete',
      isDanger: true,
      run: async () => {
        if (!checkOnline()) return
        const effects = [...(await goingWith(group ? [group] : [])), ['membersOfGroup', Number(group?.membersCount) - 1]] as const
        if (await confirmEnd({ id: 'modals.confirm.deleteSubsystem', values }, { effects })) end(remove(peer))
      },
    },
  ]
}

const titleOf = ({ id, type }: UiPeer): string =>
  type === 'group' ? (Api.getGroup(id)?.name ?? '') : id === Api.getUid() ? formatText('menu.savedMessages') : personName(id)

/**
 * Deletes what was selected. One alone is asked about as in its menu. Of several all names are read, and what becomes of groups: they go for
 * everybody, or one leaves them.
 */
export async function confirmDeletion(peers: readonly UiPeer[], done: () => void): Promise<void> {
  if (!checkOnline()) return
  const [only] = peers
  const ending = peers.length === 1 && endingCommands(only!, titleOf(only!), done).find((command) => command !== false && command.isDanger)
  if (ending) return ending.run(document.body)
  const groups = peers.filter(isGroupPeer).flatMap(({ id }) => Api.getGroup(id) ?? [])
  const own = groups.filter(({ canDelete }) => canDelete)
  const left = groups.filter(({ isMember, canDelete }) => isMember && !canDelete)
  const isOpen = ({ shortName, accessInParent }: JsGroup) => Boolean(shortName) || accessInParent
  const names = getFormatter().formatList(
    own.map(({ name }) => formatText('quoted', { text: name })),
    { type: 'conjunction' },
  )
  const isMeant = await confirmEnd(
    own.length > 0
      ? { id: 'modals.confirm.deleteChatsForAll', values: { names } }
      : `modals.confirm.${peers.length === 1 ? 'deleteChat' : 'deleteChats'}`,
    {
      what: peers.map(titleOf).join('\n'),
      effects: [
        ['groupsLeft', left.filter((group) => !isOpen(group)).length],
        ['openGroupsLeft', left.filter(isOpen).length],
        ['groupsKept', groupsIn(peers)],
        ...(await goingWith(own)),
        ['justForYou', own.length === 0 && groups.length < peers.length ? 1 : 0],
      ],
    },
  )
  if (!isMeant) return
  done()
  for (const peer of peers) void remove(peer)
}
