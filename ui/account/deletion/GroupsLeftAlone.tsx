/*
 * Finds the groups that would be left without a leader when the own account goes, and lists them
 * with the money in their accounts. The hook takes the group conversations from the store and
 * checks them side by side. A group is kept if the own person is an administrator there and others
 * need it. Where a check fails, a rougher rule decides from what is known locally. The list draws
 * what the hook found and leads on to the dialog of the pressed group.
 */
import { keepPreviousData, useQuery } from '@tanstack/react-query'
import { useIntl } from 'react-intl'
import { Api, type JsGroup } from '../../../api'
import { conversations } from '../../../app/chat/dialogs'
import { ModalStore, openModal } from '../../../app/modals'
import { groupPeer } from '../../../app/peers/peer'
import { useSelected } from '../../../app/state'
import { moneyOf } from '../../groups/manage/account'
import { isNeeded } from '../../groups/members/needed'
import { PeerAvatar } from '../../kit/components/PeerAvatar'
import { Spinner } from '../../kit/components/Spinner'
import { ChevronRightIcon } from '../../kit/icons'
import { EmojiText } from '../../kit/text/EmojiText'

/**
 * One row of the list.
 */
interface Left {
  group: JsGroup
  /** What lies in its account, in rials. */
  money: number
}

/** Where the service doesn't say who is there, an own group counts as one that others need. */
async function leftAloneOrOwn(gid: number): Promise<Left[]> {
  try {
    // The await keeps a rejection inside this try. Returning the bare promise would let it pass
    // the catch and fail the whole list.
    return await leftAlone(gid)
  } catch (error) {
    console.warn(`Nobody knows who would lead group ${gid}`, error)
    const group = Api.getGroup(gid)
    // The count arrives as text: '2' keeps an own group, '1' drops it, as nobody else is there.
    // Money of 0 shows no amount, since none could be learned.
    return group?.canDelete && Number(group.membersCount) > 1 ? [{ group, money: 0 }] : []
  }
}

/** The group, if it has no owner or no administrator any more once the own account is gone. */
async function leftAlone(gid: number): Promise<Left[]> {
  if (!Api.getGroup(gid)?.isMember) return []
  // Asks for the own entry alone, which tells whether the own person is an administrator.
  const { members } = await Api.loadMembers(gid, 1, null, null, [Api.getUid()])
  // Read anew, because the group may have changed or gone during the request.
  const group = Api.getGroup(gid)
  // The cheap checks come first, so isNeeded is asked only about groups where the own person is an
  // administrator.
  if (!group || !members.some(({ isAdmin }) => isAdmin) || !(await isNeeded(group))) return []
  // If the money can't be read, this throws too, and the caller's fallback decides about the
  // group.
  return [{ group, money: await moneyOf(gid) }]
}

export function useGroupsLeftAlone() {
  // Each dialog that closes may have handed one over.
  const dialogs = useSelected(ModalStore, (opened) => Object.values(opened).filter(({ isOpen }) => isOpen).length)
  return useQuery({
    queryKey: ['groupsLeftAlone', dialogs],
    queryFn: async () => {
      // Before the conversations are loaded there is no map, and the list is empty.
      const groups = [...(conversations.getState()?.values() ?? [])].filter(({ peer }) => peer.peer.type === 'group')
      // The checks run at once but keep the order of the conversations. Each gives an empty list
      // or one entry, and flat() joins them: [[a], [], [b]] becomes [a, b].
      return (await Promise.all(groups.map(({ peer }) => leftAloneOrOwn(peer.peer.id)))).flat()
    },
    staleTime: 0,
    gcTime: 0,
    placeholderData: keepPreviousData,
  })
}

/** Groups that lose their leader with the account. A press leads to where each can be handed over. */
export function GroupsLeftAlone({ left, isLoading }: { left: readonly Left[]; isLoading: boolean }) {
  const intl = useIntl()
  if (isLoading) return <Spinner label={intl.formatMessage({ id: 'entities.project.loading' })} className="mx-auto mb-4" />
  if (left.length === 0) return null
  // A group that the own person may delete opens at the page for its transfer, another one at its
  // info.
  return (
    <section className="mb-4 rounded-xl bg-background-backgroundLight p-2">
      <p className="px-2 pt-1 pb-2 font-medium text-sm text-typo-primary leading-6">
        {intl.formatMessage({ id: 'modals.deleteAccount.leftAlone' })}
      </p>
      <ul>
        {left.map(({ group, money }) => (
          <li key={group.id}>
            <button
              type="button"
              data-testid="group-left-alone"
              onClick={() =>
                group.canDelete
                  ? openModal('dialogManagement', { gid: group.id, page: 'transfer' })
                  : openModal('dialogInfo', { info: group, peer: groupPeer(group.id) })
              }
              className="flex min-h-12 w-full items-center gap-3 rounded-lg px-2 py-1 text-start transition-colors hover:bg-background-backgroundDark"
            >
              <PeerAvatar size="sm" src={group.avatar} name={group.name} placeholder={group.placeholder} isGroup gid={group.id} />
              <span className="flex min-w-0 flex-1 flex-col">
                <bdi className="line-clamp-2 text-sm text-typo-primary [overflow-wrap:anywhere]">
                  <EmojiText text={group.name} />
                </bdi>
                {money > 0 && (
                  <span className="text-error text-xs">{intl.formatMessage({ id: 'modals.deleteAccount.money' }, { count: money })}</span>
                )}
              </span>
              <ChevronRightIcon color="disabled" className="w-5" />
            </button>
          </li>
        ))}
      </ul>
    </section>
  )
}
