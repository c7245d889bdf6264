/*
 * Draws a dialog with the items of one kind and leaves what differs between kinds to its caller.
 * The caller's line and end draw the parts of a row that depend on the kind, next to the sender
 * and date that each row has. Pressing a row calls open with the item's rid, and the add button
 * calls it without one. Whether the conversation is still loading is tracked apart from the items,
 * so that a list can be shown before it is complete.
 */
import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import type { ItemBase } from '../../app/features/item-rows'
import { useUpToDate } from '../../app/history/up-to-date'
import { useGroup } from '../../app/peers/live'
import type { UiPeer } from '../../app/peers/peer'
import { formatDateByLocale } from '../../app/texts'
import { PersonName, PersonPicture } from '../../ui/elements/Person'
import { MoreComing } from '../../ui/elements/StillLoading'
import { UnderWay } from '../../ui/elements/UnderWay'
import { useAdded } from '../../ui/elements/use-added'
import { Button } from '../../ui/kit/components/Button'
import { EmptyScreen } from '../../ui/kit/components/EmptyScreen'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import { VirtualList } from '../../ui/kit/components/VirtualList'
import { AddIcon } from '../../ui/kit/icons'

/** All items of a kind, each with who made it and when. */
export function ItemList<Item extends ItemBase>({
  isOpen,
  onClose,
  peer,
  titleId,
  items,
  open,
  testId,
  end,
  line,
}: {
  isOpen: boolean
  onClose: () => void
  peer: UiPeer
  titleId: string
  /**
   * Undefined is not the same as empty: it draws a list without rows, while a length of zero
   * brings the empty screen.
   */
  items: readonly Item[] | undefined
  /** For a new one without an id. */
  open: (rid?: string) => void
  /**
   * Also the start of the ids inside: "workgroup-tasks-modal" gives "workgroup-tasks-modal-add"
   * and "workgroup-tasks-modal-item".
   */
  testId: string
  /** Stands at the end of an item's first line. */
  end?: (item: Item) => ReactNode
  /** What the item is about. */
  line: (item: Item) => ReactNode
}) {
  const intl = useIntl()
  // Decides about the add button alone; others can still press a row to open an item.
  const isMember = useGroup(peer.id)?.isMember
  const list = useAdded(items)
  // The conversation itself reads only what is scrolled to.
  const isLoading = useUpToDate(peer) === 'loading'
  // While loading, the empty screen is busy and holds its text back, because items may still
  // arrive; with some items already there, MoreComing follows the list instead. A row is 92 pixels
  // high and its button 8 less, which leaves the gap between rows, so the two numbers belong
  // together.
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="xs"
      height="min(620px, 90vh)"
      isBare
      titleFormattedMessageId={titleId}
      testId={testId}
      foot={
        isMember && (
          <Button variant="contained" startIcon={<AddIcon className="w-5" />} onPress={() => open()} data-testid={`${testId}-add`}>
            {intl.formatMessage({ id: 'button.add' })}
          </Button>
        )
      }
    >
      {items && items.length === 0 ? (
        <EmptyScreen isBusy={isLoading} text={!isLoading && intl.formatMessage({ id: 'modals.userSelection.nothingToShow' })} />
      ) : (
        <VirtualList ref={list} items={items ?? []} keyOf={({ rid }) => rid} rowHeight={92} className="px-4 pt-2">
          {(item) => (
            <button
              type="button"
              onClick={() => open(item.rid)}
              data-testid={`${testId}-item`}
              className="flex h-[calc(100%-8px)] w-full flex-col justify-center gap-1.5 rounded-xl border border-dividerBorder px-3 text-start transition-colors hover:bg-background-backgroundLight"
            >
              <span className="flex w-full items-center gap-2.5">
                <PersonPicture uid={item.senderId} size="xs" />
                <span className="min-w-0 flex-1">
                  <bdi className="block truncate font-medium text-sm text-typo-primary leading-5">
                    <PersonName uid={item.senderId} />
                  </bdi>
                  <span className="block truncate text-typo-secondary text-xs leading-4">
                    {formatDateByLocale(item.date, 'dddd D MMMM YYYY', 'dddd jD jMMMM jYYYY')}
                  </span>
                </span>
                <UnderWay item={item} className="text-primary" />
                {end?.(item)}
              </span>
              <span className="flex w-full min-w-0 items-center gap-2 text-sm text-typo-primary leading-6">{line(item)}</span>
            </button>
          )}
        </VirtualList>
      )}
      {isLoading && items && items.length > 0 && <MoreComing peer={peer} />}
    </ModalFrame>
  )
}
