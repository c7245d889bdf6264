/*
 * Shows the notes of one day with their check boxes and menus, once the group that holds them is
 * found. The search for that group starts when the section appears, and its state decides between
 * the list, a line of waiting and an error with a retry. The list then loads what the group holds,
 * keeps the notes within the day and draws a row for each. Rows don't change notes themselves:
 * they send edits and deletions, and show whatever the state of the notes says next.
 */
import { useEffect } from 'react'
import { useIntl } from 'react-intl'
import { usePending } from '../../app/bridge/pending'
import { attempt } from '../../app/features/items'
import { useLoadStatus } from '../../app/history/load-status'
import { ask, openModal } from '../../app/modals'
import type { UiPeer } from '../../app/peers/peer'
import { MessageText } from '../../ui/conversation/text/MessageText'
import { Button } from '../../ui/kit/components/Button'
import { cx } from '../../ui/kit/components/cx'
import { Tick } from '../../ui/kit/components/fields/choices'
import { IconButton } from '../../ui/kit/components/IconButton'
import { AddIcon, MoreVerticalIcon } from '../../ui/kit/icons'
import { openMenu } from '../../ui/main/menus/menu'
import { deleteNoteMessage, editNoteMessage, type Note, useNotes } from './notes'
import { findNotesGroup, loadNotes, useNoteGroup } from './notes-group'

/** The notes of one day. New ones are written for today alone. */
export function WorkspaceNotes({ from, to, isToday }: { from: number; to: number; isToday: boolean }) {
  const intl = useIntl()
  const group = useNoteGroup()
  const text = (id: string) => intl.formatMessage({ id: `workspace.notes.${id}` })
  // It can be passed as it is because it returns nothing, so React gets no cleanup. Calling it
  // again during a search starts no second one.
  useEffect(findNotesGroup, [])
  return (
    <section className="flex flex-col gap-3" aria-label={text('myNotes')} data-testid="workspace-notes">
      <header className="flex min-h-10 items-center justify-between gap-2">
        <h2 className="font-semibold text-base text-typo-primary">{text('myNotes')}</h2>
        {group.state === 'found' && (
          <IconButton
            aria-label={text('addNote')}
            disabled={!isToday}
            data-testid="add-note"
            onPress={() => openModal('note', { editingNoteId: null, initialText: '' })}
          >
            <AddIcon color="primary" />
          </IconButton>
        )}
      </header>
      {!isToday && <p className="-mt-2 text-typo-secondary text-xs leading-5">{text('onlyCreateToday')}</p>}
      {group.state === 'found' ? (
        <Notes peer={group.peer} from={from} to={to} />
      ) : (
        <Line>
          {text(group.state === 'failed' ? 'groupError' : 'creatingGroup')}
          {group.state === 'failed' && (
            <Button size="small" onPress={findNotesGroup}>
              {intl.formatMessage({ id: 'button.retry' })}
            </Button>
          )}
        </Line>
      )}
    </section>
  )
}

/**
 * Shared by the states without a list, for the group as well as for its notes; it wraps so that a
 * retry button fits beside the text.
 */
const Line = ({ children }: { children: React.ReactNode }) => (
  <p className="flex flex-wrap items-center gap-2 text-sm text-typo-secondary leading-6">{children}</p>
)

/**
 * Drawn only for a group that was found, so `peer` is there from the first render and loading can
 * start at once.
 */
function Notes({ peer, from, to }: { peer: UiPeer; from: number; to: number }) {
  const intl = useIntl()
  // Null until the notes were read, which is not the same as an empty list: the text chosen below
  // depends on it.
  const notes = useNotes(peer)
  const load = useLoadStatus(peer)
  useEffect(() => loadNotes(peer), [peer])
  // Both ends count: a note dated exactly `from` or `to` is shown. The filter makes a new array,
  // so sorting in place leaves the stored notes alone. A note without a sort key is placed by its
  // date; both are compared as numbers, since as text "9" would come after "10".
  const shown = (notes ?? [])
    .filter(({ date }) => date >= from && date <= to)
    .sort((a, b) => Number(a.sortKey || a.date) - Number(b.sortKey || b.date))
  if (shown.length === 0) {
    // The order matters. A failure comes first, or the retry button would stand beside a text
    // about loading. Only when notes were read and nothing is loading is it certain that the day
    // has none.
    const id = load?.loadFailed ? 'loadError' : !notes || load?.isLoading ? 'loadingData' : 'noNotesForSelectedDate'
    return (
      <Line>
        {intl.formatMessage({ id: `workspace.notes.${id}` })}
        {load?.loadFailed && (
          <Button size="small" onPress={() => loadNotes(peer)}>
            {intl.formatMessage({ id: 'button.retry' })}
          </Button>
        )}
      </Line>
    )
  }
  return (
    <ul className="flex flex-col gap-2">
      {shown.map((note) => (
        <NoteRow key={note.rid} peer={peer} note={note} />
      ))}
    </ul>
  )
}

function NoteRow({ peer, note }: { peer: UiPeer; note: Note }) {
  const intl = useIntl()
  // Undefined when no change to this note is waiting; otherwise the kind of change.
  const pending = usePending(note.rid)
  // A change waits as long as there is no connection; it can be changed again meanwhile.
  const isLocked = pending === 'delete'
  // Sends nothing but the new mark, so the text and the day stay out of this edit. The box follows
  // `note.isDone` and has no state of its own.
  const toggle = () => attempt(editNoteMessage(peer, note.rid, { isDone: !note.isDone }))
  return (
    <li
      data-pending={pending !== undefined || note.pending}
      data-testid="note"
      className="flex items-start gap-1 rounded-xl border border-dividerBorder bg-background-backgroundPaper py-1.5 ps-3 pe-1"
    >
      <label className="relative flex min-w-0 flex-1 cursor-pointer items-start gap-3 py-2">
        <input
          type="checkbox"
          checked={note.isDone}
          disabled={isLocked}
          onChange={toggle}
          className="peer sr-only"
          data-testid="note-done"
        />
        <Tick isOn={note.isDone} className="mt-0.5 peer-focus-visible:outline-2 peer-focus-visible:outline-primary" />
        {/* biome-ignore lint/a11y/noStaticElementInteractions: the box beside it has the keyboard */}
        {/* biome-ignore lint/a11y/useKeyWithClickEvents: the same */}
        <div
          // A mouse marks words here, to copy them.
          onClick={(event) => (event.nativeEvent as PointerEvent).pointerType === 'mouse' && event.preventDefault()}
          className={cx(
            'min-w-0 flex-1 cursor-text text-sm text-typo-primary leading-6',
            note.isDone && 'text-typo-secondary line-through',
          )}
        >
          <MessageText text={note.text} className="w-fit max-w-full" />
        </div>
      </label>
      <IconButton
        size="small"
        aria-label={intl.formatMessage({ id: 'more' })}
        tooltip={false}
        disabled={isLocked}
        aria-haspopup="menu"
        data-testid="note-options"
        onPress={({ target }) =>
          openMenu(target, [
            {
              textId: 'common.edit',
              icon: 'Edit',
              testId: 'note-edit',
              // The text goes along as `initialText`: the dialog compares against it to see
              // whether anything changed, and hands it on as the text from which the new one was
              // made.
              run: () => openModal('note', { editingNoteId: note.rid, initialText: note.text }),
            },
            {
              textId: 'common.delete',
              icon: 'Delete',
              isDanger: true,
              testId: 'note-delete',
              // The question shows the note's own text. Without a yes the chain stops and nothing
              // is removed.
              run: async () => (await ask('modals.confirm.deleteNote', { what: note.text })) && deleteNoteMessage(peer, note.rid),
            },
          ])
        }
      >
        <MoreVerticalIcon color="secondary" fontSize="small" />
      </IconButton>
    </li>
  )
}
