/*
 * Lists the people blocked from a group, lets somebody search among them and unblock them one by
 * one. The list lives in the query cache; the search only filters what is shown of it. A
 * successful unblocking takes the person out of the cached list, so the row goes without another
 * load, and with the last one the empty screen appears.
 */
import { useQuery } from '@tanstack/react-query'
import { useMemo, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { checkOnline, tellFailure } from '../../../app/failures'
import { useGroup } from '../../../app/peers/live'
import { capital } from '../../../app/texts'
import { Avatar } from '../../kit/components/Avatar'
import { Button } from '../../kit/components/Button'
import { EmptyScreen } from '../../kit/components/EmptyScreen'
import { PersonMark, useShared } from '../../kit/components/fields/PersonMark'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { SearchBar } from '../../kit/components/SearchBar'
import { VirtualList } from '../../kit/components/VirtualList'
import { BlockPersonIcon } from '../../kit/icons'
import { queryClient } from '../../kit/query'
import { EmojiText } from '../../kit/text/EmojiText'
import { fuzzyFilter } from '../../kit/text/search'
import type { DialogProps } from '../../main/modals/dialog'
import { useRight } from '../right'

/** Who may not come back to a group, and the way to let them. */
export default function GroupBlockedUsersModal({ isOpen, onClose, gid }: DialogProps<'groupBlockedUsers'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const [search, setSearch] = useState('')
  // The id of the person being unblocked, so that the button in his row alone shows as busy; null
  // when nothing is under way.
  const [busy, setBusy] = useState<number | null>(null)
  const group = useGroup(gid)
  // Needs canEditAdmins besides membership, as the management modal does.
  useRight(Boolean(group?.isMember && group.canEditAdmins), onClose)
  // The query and unblock must use the same key, or the unblocked person would stay in the list.
  const queryKey = ['groupBlockedMembers', gid]
  const { data, isError, refetch } = useQuery({ queryKey, queryFn: () => Api.loadGroupBlockMembers(gid), staleTime: 0 })
  // A blank search leaves the list as it is. The result is undefined only while data is, so the
  // list below, drawn only for data with entries, can rely on it.
  const users = data && search.trim() ? fuzzyFilter(search, data, ({ completeName, nick }) => [completeName, nick]) : data
  // Looks for shared names among everybody blocked and not just among the finds. Of two people
  // called Sara, one found alone by his nick still shows the mark that tells them apart. The memo
  // hands over the same array until the data changes.
  const isShared = useShared(useMemo(() => (data ?? []).map(({ completeName }) => completeName), [data]))
  // Unblocks one person and then updates the list, in that order, so a failed call leaves him in
  // it.
  const unblock = async (uid: number) => {
    if (!checkOnline()) return
    setBusy(uid)
    try {
      await Api.unblockMember(gid, uid)
      // The filter makes a new array and doesn't touch the cached one, which React needs to notice
      // the change. If the cache has no list, it stays without one.
      queryClient.setQueryData<typeof data>(queryKey, (before) => before?.filter(({ id }) => id !== uid))
    } catch (error) {
      // The failure ends here and isn't thrown on, so the line after the catch runs in either case
      // and frees the button.
      tellFailure(error)
    }
    setBusy(null)
  }
  // Two kinds of emptiness are kept apart. With nobody blocked the empty screen takes the whole
  // place; with a search that finds nobody the field stays, so that it can be changed, and the
  // note stands in the footer of the list. The height too goes by the whole data: with eight
  // people it is fixed, even if a search leaves two.
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="sm"
      // A long list keeps its height while somebody searches in it.
      height={data && data.length > 7 ? 'min(560px, 92vh)' : undefined}
      isBare
      titleFormattedMessageId="modals.dialogInfo.blockedUsers.modalTitle"
      testId="group-blocked-users-modal"
    >
      <div className="flex min-h-0 flex-1 flex-col px-6 pt-3 pb-4">
        {data && data.length > 0 ? (
          <>
            <SearchBar value={search} onChange={setSearch} placeholder={text('search.placeholder')} className="shrink-0" />
            <VirtualList
              // What another search finds is shown from its beginning.
              key={search}
              items={users!}
              keyOf={({ id }) => id}
              rowHeight={60}
              className="mt-2"
              footer={
                users!.length === 0 && (
                  <p className="py-10 text-center text-sm text-typo-secondary">{capital(text('modals.userSelection.nothingToShow'))}</p>
                )
              }
            >
              {({ id, completeName, avatar, placeholder }) => (
                <div className="flex h-full items-center gap-3 px-2" data-testid="blocked-member">
                  <Avatar src={avatar} name={completeName} placeholder={placeholder} />
                  <span className="flex min-w-0 flex-1 flex-col items-start *:max-w-full">
                    <bdi className="truncate text-sm text-typo-primary">
                      <EmojiText text={completeName} />
                    </bdi>
                    {isShared(completeName) && (
                      <PersonMark peerKey={`u${id}`} isShared className="min-w-12 truncate text-typo-secondary text-xs" />
                    )}
                  </span>
                  <Button size="small" variant="tonal" isBusy={busy === id} onPress={() => void unblock(id)}>
                    {text('modals.dialogInfo.user.unblock')}
                  </Button>
                </div>
              )}
            </VirtualList>
          </>
        ) : (
          <EmptyScreen
            isBusy={!data && !isError}
            picture={data && <BlockPersonIcon className="w-12 opacity-60" />}
            text={text(isError ? 'common.simpleError' : data ? 'modals.userSelection.nothingToShow' : 'common.loading')}
            action={isError && <Button onPress={() => void refetch()}>{text('button.retry')}</Button>}
          />
        )}
      </div>
    </ModalFrame>
  )
}
