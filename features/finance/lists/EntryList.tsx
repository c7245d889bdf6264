/*
 * Lists the entries of one kind with buttons to add, edit and delete them. The caller supplies the
 * entries, how a row looks, which editor opens and how a transaction is matched to an entry.
 * Adding and editing go to the caller's `edit`, while deleting is done here, after a question that
 * tells how many transactions it touches. That number comes from the group's book, so deleting
 * waits until the book is up to date.
 */
import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import { useUpToDate } from '../../../app/history/up-to-date'
import { ask } from '../../../app/modals'
import type { UiPeer } from '../../../app/peers/peer'
import { UnderWay } from '../../../ui/elements/UnderWay'
import { useAdded } from '../../../ui/elements/use-added'
import { Button } from '../../../ui/kit/components/Button'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { VirtualList } from '../../../ui/kit/components/VirtualList'
import { AddIcon, DeleteIcon, EditIcon } from '../../../ui/kit/icons'
import { Icon, type IconName } from '../../../ui/kit/icons/Icon'
import { removeEntry, type Transaction, useBook } from '../book'

/** The categories, sources or tags of a group, each with its ways to change and delete it. */
export function EntryList<Entry extends { rid: string; isNew: boolean; title: string }>({
  isOpen,
  onClose,
  peer,
  titleId,
  questionId,
  effect,
  belongs,
  icon,
  entries,
  edit,
  testId,
  children,
}: {
  isOpen: boolean
  onClose: () => void
  peer: UiPeer
  titleId: string
  /** Asked before one is deleted, with what that does to the transactions which belong to it. */
  questionId: string
  /**
   * Names the kind of effect in the question and is passed along with the number of transactions.
   */
  effect: string
  /**
   * Tells whether a transaction refers to the entry with this id. It decides the number in the
   * question and nothing about what is deleted.
   */
  belongs: (transaction: Transaction, rid: string) => boolean
  icon: IconName
  /**
   * Undefined as long as there is no book. The list is then drawn without rows, as the empty
   * screen is kept for a list that is known to have none.
   */
  entries: readonly Entry[] | undefined
  /** Opens the editor, for a new one without an id. */
  edit: (rid?: string) => void
  testId: string
  /**
   * Draws the content of a row. The buttons beside it and the sign that a change is under way are
   * added here.
   */
  children: (entry: Entry) => ReactNode
}) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // Settings can be opened without the group itself, whose items may not be here yet.
  const isLoading = useUpToDate(peer) === 'loading'
  const book = useBook(peer)
  const list = useAdded(entries)
  // Counts first and asks then, so the question can say what is at stake: with three transactions
  // in a category, the effect is passed with a 3. A "no" leaves everything as it is. Just the
  // entry itself is removed here, none of the transactions that refer to it.
  const remove = async ({ rid, title }: Entry) => {
    // Without a book this is 0, which would be a false promise; the delete button is disabled
    // while items are loading.
    const count = book?.transactions.filter((one) => belongs(one, rid)).length ?? 0
    if (await ask(questionId, { what: title, effects: [[effect, count]] })) removeEntry(peer, rid)
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="xs"
      isBare
      titleFormattedMessageId={titleId}
      testId={testId}
      foot={
        <Button variant="contained" startIcon={<AddIcon className="w-5" />} onPress={() => edit()} data-testid={`${testId}-add`}>
          {text('button.add')}
        </Button>
      }
    >
      {entries && entries.length === 0 ? (
        <EmptyScreen
          isBusy={isLoading}
          picture={!isLoading && <Icon name={icon} className="w-12 opacity-60" />}
          text={!isLoading && text('modals.userSelection.nothingToShow')}
        />
      ) : (
        <VirtualList
          ref={list}
          items={entries ?? []}
          keyOf={({ rid }) => rid}
          rowHeight={56}
          className="px-3 pt-2"
          aria-label={text(titleId)}
        >
          {(entry) => (
            <div className="flex h-full items-center gap-1 rounded-lg ps-3 pe-1 hover:bg-background-backgroundLight">
              <div className="min-w-0 flex-1 text-sm text-typo-primary">{children(entry)}</div>
              <UnderWay item={entry} className="text-primary" />
              <IconButton
                size="small"
                color="secondary"
                aria-label={`${text('common.edit')} ${entry.title}`}
                tooltip={false}
                data-testid={`${testId}-edit`}
                onPress={() => edit(entry.rid)}
              >
                <EditIcon className="w-5" />
              </IconButton>
              <IconButton
                size="small"
                color="secondary"
                aria-label={`${text('button.delete')} ${entry.title}`}
                tooltip={false}
                data-testid={`${testId}-delete`}
                // Until all is here nobody knows what goes with it.
                disabled={isLoading}
                onPress={() => void remove(entry)}
              >
                <DeleteIcon className="w-5" />
              </IconButton>
            </div>
          )}
        </VirtualList>
      )}
    </ModalFrame>
  )
}
