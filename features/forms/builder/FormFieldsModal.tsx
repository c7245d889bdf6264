/*
 * Shows a form one page at a time and collects edits to its pages and fields in a local copy,
 * which is written only on saving. Field and page editors open on top and hand back the new row
 * with the row as they first showed it, so that an edit is recorded as a difference between the
 * two. Deleting asks first, with a count of the submissions that hold an answer. Saving asks about
 * answers whose readers change, then sends held files, then writes the definition as a chain of
 * changes.
 */
import { useMemo } from 'react'
import { answersForAdmins } from '../../../api/form-answers'
import { readFeature } from '../../../app/features/group-items'
import { sendHeldFiles } from '../../../app/features/held-files'
import { useUpToDate, whenUpToDate } from '../../../app/history/up-to-date'
import { ask, openModal } from '../../../app/modals'
import { useGroup } from '../../../app/peers/live'
import { groupPeer } from '../../../app/peers/peer'
import { capital, commaText, formatText, localizeDigits } from '../../../app/texts'
import { dependsOn } from '../../../ui/elements/form/conditions'
import { type Cell, type FormElement, generateElementTag, hasColumn } from '../../../ui/elements/form/element'
import { FormPlaceContext } from '../../../ui/elements/form/place'
import { useChanges } from '../../../ui/elements/use-changes'
import { useName } from '../../../ui/elements/use-name'
import { useSaving } from '../../../ui/elements/use-saving'
import { Button } from '../../../ui/kit/components/Button'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { useKept } from '../../../ui/kit/components/fields/draft'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { AddIcon, EditIcon, FormIcon } from '../../../ui/kit/icons'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { FORM, type FormDefinition, type FormPage, saveDefinition, useDefinition } from '../definition'
import { type FormState, useSubmissions } from '../forms'
import { inOrder, withField, withPages } from './design'
import { FieldList } from './FieldList'
import { FormFieldAddOrUpdateModal } from './FormFieldAddOrUpdateModal'
import { FormPageUpdateModal } from './FormPageUpdateModal'

/** Where a form is designed: its pages, and the fields of each. Nothing is stored before it is saved. */
export default function FormFieldsModal({ isOpen, onClose, gid, isNew = false }: DialogProps<'formFields'>) {
  const text = useName()
  const current = useDefinition(useGroup(gid))
  // `current` is what is stored, while `stored` is the same form after `withPages`, and is what
  // edits are compared with. The step between the two is passed along when saving. The code below
  // counts on at least one page being there.
  const stored = useMemo(() => withPages(current), [current])
  const peer = useMemo(() => groupPeer(gid), [gid])
  const submissions = useSubmissions(peer)
  // While this holds, the delete actions for fields and columns are not passed on, as their
  // questions state a count of answers that might not be complete yet.
  const isLoading = useUpToDate(peer) === 'loading'
  // `value` is the form with the edits made here, and `changes` are the steps that led to it,
  // which `saveAll` passes on.
  const { value, changes, change: changeForm, hasChanges } = useChanges(stored, FORM)
  const { elements, pages } = value
  // A tag and not an index, so the same page stays open when others are added or removed before
  // it. The empty start matches no page and falls back to the first.
  const [pageTag, setPageTag] = useKept('pageTag', '')
  // Holds the field being edited, or 'new' for a field to be made, 'page' for the settings of the
  // open page, or null when no editor is open.
  const [editing, setEditing] = useKept<FormElement | 'new' | 'page' | null>('editing', isNew ? 'new' : null)
  // `findIndex` gives -1 for a tag that is no longer there, which becomes 0, the first page.
  const at = Math.max(
    0,
    pages.findIndex(({ tag }) => tag === pageTag),
  )
  const page = pages[at]!
  // Somebody else may have deleted a page on which a field was made here.
  const fields = elements.filter((element) => (pages.find(({ tag }) => tag === element.pageTag) ?? pages[0]) === page)

  // Replaces just the named parts of the form. Moving fields uses it to put the open page's fields
  // after all others: with a1, b1, a2 stored and page a reordered to a2, a1, the list becomes b1,
  // a2, a1. Order within each page is kept, and `inOrder` is applied on saving.
  const change = (next: Partial<FormDefinition>) => changeForm({ ...value, ...next })
  const addPage = (): FormPage => {
    // Page tags still named by fields count as taken too. Otherwise a new page could get the tag
    // of a deleted one and take over the fields left behind by it.
    const tag = generateElementTag([...pages.map((one) => one.tag), ...elements.flatMap((element) => element.pageTag ?? [])], 'p')
    return { tag }
  }
  /** `seen`: the field as its editor showed it. */
  const saveField = (field: FormElement, seen: FormElement | null): boolean => {
    // A condition's operator and constant were chosen for the old type, so the type can't change
    // while some field depends on this one. A new field has no `seen` and skips this.
    if (seen && seen.type !== field.type && elements.some((element) => dependsOn(element, field.tag))) {
      openModal('info', { textId: 'modals.confirm.deleteHint' })
      return false
    }
    // The starting point is the list with the field as the editor showed it, not as it may have
    // become since. The recorded change then holds what was edited there and nothing else. For a
    // new field no tag matches and the list stays as it is.
    const before = elements.map((element) => (element.tag === seen?.tag ? seen : element))
    const changed = withField(before, field)
    // `withField` gives either the new list or, when it refuses, an object naming an option and
    // the element concerned. Returning false tells the editor that the field was not taken.
    if ('option' in changed) {
      const values = { option: changed.option, field: changed.element.title ?? '' }
      openModal('info', { text: formatText('modals.confirm.optionHint', values) })
      return false
    }
    changeForm({ pages, elements: changed }, { pages, elements: before })
    return true
  }
  // Counts submissions, not cells: one with three matching cells adds 1, and cells with an empty
  // value add nothing. Passing undefined for `all` falls back to the submissions known to this
  // render, or to none.
  const answered = (hasAnswer: (cell: Cell) => boolean, all = submissions ?? []): number =>
    all.filter(({ answers }) => answers.some((cell) => cell.value !== '' && hasAnswer(cell))).length
  // Used for whole fields and for single table columns; the caller's test decides which cells
  // would lose an answer.
  const mayDelete = (what: string | undefined, hasAnswer: (cell: Cell) => boolean) =>
    ask('modals.confirm.deleteField', { what, effects: [['answersToFormField', answered(hasAnswer)]] })
  const remove = async (field: FormElement) => {
    // A field that other fields' conditions refer to can't be deleted, as those conditions would
    // test nothing. Its own references don't count, since they go with it.
    if (elements.some((element) => element.tag !== field.tag && dependsOn(element, field.tag)))
      return openModal('info', { textId: 'modals.confirm.deleteHint' })
    if (await mayDelete(field.title, ({ tag }) => tag === field.tag)) change({ elements: elements.filter(({ tag }) => tag !== field.tag) })
  }
  /** Asks before members get to read what was kept from them, or lose from sight what they could read. */
  const mayBeRead = async (): Promise<boolean> => {
    // The tags of fields whose answers are for admins, first by the stored form and then by the
    // edited one. A tag in just one of the two sets is a field whose readers change.
    const [were, are] = [current, value].map((form) => answersForAdmins(form.elements)) as [ReadonlySet<string>, ReadonlySet<string>]
    // Fields made here are left out: they are not in the stored form, so no readers are used to
    // them yet.
    const changed = elements.filter(({ tag }) => were.has(tag) !== are.has(tag) && current.elements.some((element) => element.tag === tag))
    if (changed.length === 0) return true
    // The count must cover the latest submissions. They are read afresh afterwards, because
    // `submissions` in this closure is from the render before the wait.
    await whenUpToDate(peer)
    const all = (await readFeature<FormState>(gid))?.submissions
    // At most two questions, one for answers that become readable and one for those that become
    // hidden. Refusing either ends the save.
    for (const [id, isHidden] of [['showAnswers', false] as const, ['hideAnswers', true] as const]) {
      const fields = changed.filter(({ tag }) => are.has(tag) === isHidden)
      const count = answered(({ tag }) => fields.some((field) => field.tag === tag), all)
      const names = commaText(fields.map(({ title = '' }) => title))
      // With no answers given there is nothing to reveal or hide, so no question is asked. For
      // example, two changed fields answered together in 4 submissions give a count of 4, not 8.
      if (count > 0 && !(await ask({ id: `modals.confirm.${id}`, values: { count, fields: names } }))) return false
    }
    return true
  }
  const { isBusy, save } = useSaving(onClose)
  const saveAll = () => {
    // Without edits nothing is written, not even the step made by `withPages`.
    if (!hasChanges) return onClose()
    void save(async () => {
      // Comes before the files and the definition, so a refusal leaves both unsent.
      if (!(await mayBeRead())) return false
      // A table's first row may hold files.
      await sendHeldFiles({ peer }, JSON.stringify(value.elements))
      // The steps form a chain in which each starts where the last ended: from the stored form to
      // the one with pages, through the edits, to the sorted result. Leaving out the first or last
      // would lose what `withPages` or `inOrder` did.
      await saveDefinition(gid, [{ from: current, to: stored }, ...changes, { from: value, to: inOrder(value) }])
    })
  }

  return (
    <FormPlaceContext value={{ peer }}>
      <ModalFrame
        isOpen={isOpen}
        onClose={onClose}
        hasChanges={hasChanges}
        isBusy={isBusy}
        width="sm"
        fullScreenBelow="sm"
        height="min(720px, 92vh)"
        titleFormattedMessageId="modals.formFields.modalTitle"
        isBare
        testId="form-fields"
        foot={
          <>
            <Button
              startIcon={<AddIcon className="w-5" />}
              onPress={() => {
                // `addPage` only builds the page. It is called once because the same tag is needed
                // for the list and for opening the new page.
                const next = addPage()
                change({ pages: [...pages, next] })
                setPageTag(next.tag)
              }}
              data-testid="form-fields-newPage"
            >
              {text('modals.formFields.newPage')}
            </Button>
            <span className="flex-1" />
            <Button variant="contained" isBusy={isBusy} onPress={saveAll} data-testid="form-fields-save">
              {text('modals.formFields.save')}
            </Button>
          </>
        }
      >
        {elements.length > 0 || pages.length > 1 ? (
          <>
            <div className="flex items-center gap-1 border-dividerBorder border-b px-6 py-2">
              <span className="min-w-0 truncate font-medium text-sm text-typo-primary" data-testid="form-fields-page">
                {capital(page.title || `${text('modals.formFields.page')}${localizeDigits(at + 1)}`)}
              </span>
              <IconButton size="small" aria-label={text('modals.formPageUpdate.modalTitle')} onPress={() => setEditing('page')}>
                <EditIcon fontSize="small" color="secondary" />
              </IconButton>
              <span className="flex-1" />
              <Button
                variant="tonal"
                startIcon={<AddIcon className="w-5" />}
                onPress={() => setEditing('new')}
                data-testid="form-fields-newField"
              >
                {text('form.newField')}
              </Button>
            </div>
            <div className="min-h-0 flex-1 overflow-y-auto px-3 py-2">
              <FieldList
                fields={fields}
                onEdit={setEditing}
                onDelete={isLoading ? undefined : (field) => void remove(field)}
                onMove={(ordered) => change({ elements: [...elements.filter((element) => !fields.includes(element)), ...ordered] })}
              />
            </div>
            {pages.length > 1 && (
              <div className="flex items-center justify-center gap-3 border-dividerBorder border-t py-1.5">
                <Button disabled={at === 0} onPress={() => setPageTag(pages[at - 1]!.tag)}>
                  {text('modals.formFields.pagination.prev')}
                </Button>
                <span className="text-sm text-typo-secondary tabular-nums">{localizeDigits(`${at + 1} / ${pages.length}`)}</span>
                <Button disabled={at === pages.length - 1} onPress={() => setPageTag(pages[at + 1]!.tag)}>
                  {text('modals.formFields.pagination.next')}
                </Button>
              </div>
            )}
          </>
        ) : (
          <EmptyScreen
            picture={<FormIcon className="w-16 opacity-80" />}
            action={
              <Button
                variant="contained"
                startIcon={<AddIcon className="w-5" />}
                onPress={() => setEditing('new')}
                data-testid="form-fields-newField"
              >
                {text('form.newField')}
              </Button>
            }
          />
        )}
        {editing === 'page' && (
          <FormPageUpdateModal
            page={page}
            onClose={() => setEditing(null)}
            onSave={(next, seen) => {
              // Builds the form around one version of the page. Using it for both sides makes them
              // differ in that page alone, so changes made to other pages or fields meanwhile are
              // not part of this step.
              const pagesWith = (row: FormPage) => ({ elements, pages: pages.map((one) => (one.tag === row.tag ? row : one)) })
              changeForm(pagesWith(next), pagesWith(seen))
            }}
          />
        )}
        {editing && editing !== 'page' && (
          <FormFieldAddOrUpdateModal
            field={editing === 'new' ? null : (elements.find(({ tag }) => tag === editing.tag) ?? editing)}
            saved={editing === 'new' ? undefined : current.elements.find(({ tag }) => tag === editing.tag)}
            pageTag={page.tag}
            elements={elements}
            mayDeleteColumn={
              isLoading
                ? undefined
                : ({ tag: column, title }) =>
                    mayDelete(title, ({ tag, value }) => editing !== 'new' && tag === editing.tag && hasColumn(value, column))
            }
            onClose={() => setEditing(null)}
            onSave={saveField}
          />
        )}
      </ModalFrame>
    </FormPlaceContext>
  )
}
