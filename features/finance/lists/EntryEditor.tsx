/*
 * Shows and saves the form that categories, sources and tags have in common. The caller owns the
 * draft and adds its own fields around the name, and this dialog puts the name into the same
 * draft. A new entry is written whole, a stored one just with its changes. If the stored one
 * disappears from the book meanwhile, the dialog shows nothing more.
 */
import { type ReactNode, useState } from 'react'
import { useIntl } from 'react-intl'
import { serviceNow } from '../../../app/account/service-time'
import type { UiPeer } from '../../../app/peers/peer'
import { useGone } from '../../../ui/elements/use-gone'
import { useHandingOver } from '../../../ui/elements/use-saving'
import type { Draft } from '../../../ui/kit/components/fields/draft'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { addEntry, changeEntry, entryWords, useBook } from '../book'

/** The dialog for one category, source or tag: its name, whatever else it has, and saving. */
export function EntryEditor<Fields extends { title: string }>({
  isOpen,
  onClose,
  peer,
  rid,
  kind,
  draft: { fields, set, changes, seen, hasChanges },
  titleId,
  nameId,
  emptyId = 'formValidation.isRequired',
  testId,
  above,
  children,
}: {
  isOpen: boolean
  onClose: () => void
  peer: UiPeer
  /** None for a new one. */
  rid: string | undefined
  /**
   * Categories and tags are both "admin_tag"; the `type` in the draft tells them apart.
   */
  kind: 'admin_tag' | 'admin_source'
  /**
   * Its keys must be the field names of the stored item, because they are written as they stand.
   */
  draft: Draft<Fields>
  titleId: string
  nameId: string
  /** Said of an empty name. */
  emptyId?: string
  testId: string
  /** What stands before the name, so that nobody misses it. */
  above?: ReactNode
  children?: ReactNode
}) {
  const intl = useIntl()
  // An empty name is reported after the first attempt to save, not while the form is still
  // untouched.
  const [wasTried, setTried] = useState(false)
  const handOver = useHandingOver(onClose)
  const book = useBook(peer)
  // A missing book means that nothing is known yet, not that the entry was deleted. A new entry
  // has no id and can't be gone.
  const isGone = Boolean(rid && book && ![...book.sources, ...book.categories, ...book.tags].some((one) => one.rid === rid))
  useGone(isGone, { isOpen, onClose }, undefined, entryWords(kind))
  // Has to stay below the hooks, which must run in the same order on each render.
  if (isGone) return null
  const title = fields.title.trim()
  // A name of spaces alone counts as empty and keeps the dialog open. A stored entry without
  // changes is handed over as undefined, so nothing is written.
  const submit = () => {
    setTried(true)
    if (!title) return
    // They are listed in the order in which they were made.
    if (!rid) handOver(addEntry(peer, kind, { ...fields, title, sort_key: String(serviceNow()) }).sent)
    else handOver(hasChanges ? changeEntry(peer, kind, rid, changes, { seen }) : undefined)
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      titleFormattedMessageId={titleId}
      submitTextId="button.save"
      onSubmit={submit}
      hasChanges={hasChanges}
      testId={`${testId}-modal`}
    >
      {above}
      <TextField
        labelId={nameId}
        value={fields.title}
        onChange={(name) => set('title', name as Fields['title'])}
        error={title ? null : intl.formatMessage({ id: emptyId })}
        showError={wasTried}
        required
        autoFocus
        testId={`${testId}-title`}
      />
      {children}
    </ModalFrame>
  )
}
