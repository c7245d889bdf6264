/*
 * Adds a transaction, or edits a stored one and shows its comments, media and files in further
 * tabs. The live book supplies the stored transaction, entryOf turns it into the editor's fields,
 * and a draft gathers the user's changes on top. Submitting runs the other way: fieldsOf reduces
 * the draft to the fields to write, and addEntry or changeEntry sends them. If the transaction
 * disappears from the book while the dialog is open, nothing more is drawn.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { serviceNow } from '../../../app/account/service-time'
import type { MessageFilter } from '../../../app/chat/chat'
import { ids } from '../../../app/features/fields'
import { countComments } from '../../../app/messages/threads'
import { ask } from '../../../app/modals'
import { isGuest } from '../../../app/peers/group'
import { useGroup } from '../../../app/peers/live'
import { ThreadSection } from '../../../ui/conversation/threads/ThreadSection'
import { NoFiles } from '../../../ui/elements/form/NoFiles'
import { ThreadMedia } from '../../../ui/elements/form/ThreadMedia'
import { UnreadBadge } from '../../../ui/elements/UnreadBadge'
import { useGone } from '../../../ui/elements/use-gone'
import { useName } from '../../../ui/elements/use-name'
import { useHandingOver } from '../../../ui/elements/use-saving'
import { Button } from '../../../ui/kit/components/Button'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { Tabs } from '../../../ui/kit/components/Tabs'
import { Typography } from '../../../ui/kit/components/Typography'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { addEntry, canDeleteTransaction, canEditTransaction, changeEntry, entryWords, removeEntry, useBook } from '../book'
import { paymentText } from '../currency'
import { entryOf, fieldsOf } from '../entry'
import { TransactionFields } from './TransactionFields'

const TABS = [
  { id: 'transaction', textId: 'modals.transaction.transaction' },
  { id: 'comments', textId: 'modals.formSubmission.comments' },
  { id: 'media', textId: 'modals.formSubmission.media' },
  { id: 'files', textId: 'modals.formSubmission.files' },
] as const
/** Colleagues may add other tags meanwhile. */
const LISTS = { tagIds: ids }
type Tab = (typeof TABS)[number]['id']

/**
 * Keeps messages whose content is a document, for the files tab, which shows the same thread as
 * the comments.
 */
const files: MessageFilter = (messages) => messages.filter(({ content }) => content.content === 'document')

/** Writes a transaction down, or shows a stored one with its discussion. */
export default function TransactionModal({ isOpen, onClose, peer, rid, type = 'IN', isTalk }: DialogProps<'transaction'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const named = useName()
  const group = useGroup(peer.id)
  const book = useBook(peer)
  const [tab, setTab] = useState<Tab>(isTalk ? 'comments' : 'transaction')
  // Read once when the dialog opens, so the day offered for a new entry does not move between
  // renders. Saving asks for the time afresh, since "now" means the hour of saving.
  const [openedAt] = useState(serviceNow)
  const [wasTried, setTried] = useState(false)
  const handOver = useHandingOver(onClose)
  // Null for a new entry, while the book is loading, and when the stored one is no longer there;
  // isGone tells the last case apart.
  const transaction = (rid && book?.transactions.find((one) => one.rid === rid)) || null
  const draft = useDraft(entryOf(transaction, type, openedAt), LISTS)

  // Waits for the book, as otherwise a transaction that is still loading would be taken for a
  // deleted one.
  const isGone = Boolean(rid && book && !transaction)
  useGone(isGone, { isOpen, onClose }, rid ? { peer, parentId: rid } : undefined, entryWords('transaction'))
  // Has to stay below the hooks, which React needs to be called in the same order on each render.
  if (!group || !book || isGone) return null

  // A guest may read but not write. Other members may add entries, while changing a stored one
  // also depends on the transaction itself.
  const canEdit = group.isMember && !isGuest(group) && (!transaction || canEditTransaction(transaction, group))
  // The attempt is noted before the amount is checked, so an empty amount stops the saving and
  // lets its error appear. A new entry is sent with its full set of fields, a stored one with
  // those that changed.
  const submit = () => {
    setTried(true)
    if (draft.fields.amount === '') return
    const fields = fieldsOf(draft.fields, draft.changes, transaction, book.categories, serviceNow())
    if (!transaction) return handOver(addEntry(peer, 'transaction', fields).sent)
    // Tells changeEntry which values the user started from. The title falls back to the stored one
    // and so is always given, an amount goes along only if the draft recorded one, and the tags
    // only if tag_ids are written. After a mere change of source, seen holds the title and no
    // tags.
    const { title = transaction.title, amount } = draft.seen
    const seen = { title, ...(amount !== undefined && { amount }), ...(fields.tag_ids && { tag_ids: transaction.tagIds }) }
    handOver(draft.hasChanges ? changeEntry(peer, 'transaction', transaction.rid, fields, { seen }) : undefined)
  }
  // The comments are counted before the question is asked, because the question names them as lost
  // along with the transaction. A refusal leaves both the entry and the dialog as they were.
  const remove = async () => {
    if (!transaction) return
    const comments = await countComments(peer, transaction.rid)
    if (!(await ask('modals.confirm.deleteTransaction', { what: paymentText(transaction), effects: [['comments', comments]] }))) return
    removeEntry(peer, transaction.rid)
    onClose()
  }
  // Comments and files both draw a ThreadSection at the same place in the tree. The key made from
  // the tab has React build a new one on a switch, so neither list inherits the other's state.
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={draft.hasChanges}
      width="sm"
      fullScreenBelow="sm"
      // The same for all tabs, which only a stored entry has.
      {...(transaction && { height: 'min(860px, 94vh)' })}
      isBare
      titleFormattedMessageId={transaction ? 'modals.transaction.modalTitle.edit' : 'modals.transaction.modalTitle.add'}
      testId="transaction-modal"
      // A form on all tabs: drawn anew, they would lose the keyboard.
      onSubmit={canEdit ? () => tab === 'transaction' && submit() : undefined}
      foot={
        tab === 'transaction' && canEdit ? (
          <>
            {transaction && canDeleteTransaction(transaction, group) && (
              <Button color="error" className="me-auto" onPress={() => void remove()} data-testid="transaction-delete">
                {named('button.delete')}
              </Button>
            )}
            <Button type="submit" variant="contained" disabled={transaction !== null && !draft.hasChanges} data-testid="transaction-save">
              {text('button.save')}
            </Button>
          </>
        ) : null
      }
    >
      {transaction && (
        <Tabs
          items={TABS.map(({ id, textId }) => ({
            id,
            label: (
              <>
                {named(textId)}
                {id === 'comments' && <UnreadBadge peer={peer} rid={transaction.rid} />}
              </>
            ),
            testId: `transaction-tab-${id}`,
          }))}
          value={tab}
          onChange={setTab}
          isFullWidth
          className="shrink-0"
        />
      )}
      {tab === 'transaction' ? (
        <div className="min-h-0 flex-1 overflow-y-auto px-6 pt-4 pb-2">
          {!canEdit && (draft.hasChanges || !group.isMember) && (
            <Typography role="alert" variant="body2" color="error" className="mb-4">
              {text(group.isMember ? 'message.notAllowed' : 'compose.notGroupMember')}
            </Typography>
          )}
          <TransactionFields draft={draft} book={book} group={group} isReadOnly={!canEdit} stored={transaction} showError={wasTried} />
        </div>
      ) : tab === 'media' ? (
        <ThreadMedia peer={peer} parentId={rid!} empty={<NoFiles openComments={() => setTab('comments')} />} />
      ) : (
        <ThreadSection
          key={tab}
          target={{ peer, parentId: rid! }}
          canWrite={tab === 'comments' && group.isMember}
          onLeave={onClose}
          {...(tab === 'files' && { filter: files, empty: <NoFiles openComments={() => setTab('comments')} /> })}
        />
      )}
    </ModalFrame>
  )
}
