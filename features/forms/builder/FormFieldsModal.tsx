import { useMemo } from 'react'
import { useUpToDate } from '../../../app/history/up-to-date'
import { ask, openModal } from '../../../app/modals'
import { useGroup } from '../../../app/peers/live'
import { groupPeer } from '../../../app/peers/peer'
import { tellRefusal } from '../../../app/refusals'
import { formatText, localizeDigits } from '../../../app/texts'
import { type FormElement, generateElementTag } from '../../../ui/elements/form/element'
import { FormPlaceContext } from '../../../ui/elements/form/place'
import { useName } from '../../../ui/elements/use-name'
import { useSaving } from '../../../ui/elements/use-saving'
import { Button } from '../../../ui/kit/components/Button'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { useKept } from '../../../ui/kit/components/fields/draft'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { AddIcon, EditIcon, FormIcon } from '../../../ui/kit/icons'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { dependsOn } from '../conditions'
import { type FormDefinition, type FormPage, saveDefinition, useDefinition } from '../definition'
import { useSubmissions } from '../forms'
import { inOrder, lateTitles, mergeDefinition, withField, withPages } from './design'
import { FieldList } from './FieldList'
import { FormFieldAddOrUpdateModal } from './FormFieldAddOrUpdateModal'
import { FormPageUpdateModal } from './FormPageUpdateModal'

/** A form as it was when somebody began to change it, and as it is to be. */
interface Work {
  from: FormDefinition
  to: FormDefinition
}

/** Where a form is designed: its pages, and the fields of each. Nothing is stored before it is saved. */
export default function FormFieldsModal({ isOpen, onClose, gid }: DialogProps<'formFields'>) {
  const text = useName()
  const current = useDefinition(useGroup(gid))
  const stored = useMemo(() => withPages(current), [current])
  const peer = useMemo(() => groupPeer(gid), [gid])
  const submissions = useSubmissions(peer)
  const isLoading = useUpToDate(peer) === 'loading'
  // What was there when the first change was made: others may save theirs meanwhile.
  const [work, setWork] = useKept<Work | null>('work', null)
  const { elements, pages } = work?.to ?? stored
  const [pageTag, setPageTag] = useKept('pageTag', '')
  const [editing, setEditing] = useKept<FormElement | 'new' | 'page' | null>('editing', null)
  const at = Math.max(
    0,
    pages.findIndex(({ tag }) => tag === pageTag),
  )
  const page = pages[at]
  const fields = elements.filter((element) => element.pageTag === page?.tag)

  const change = (next: Partial<FormDefinition>) => setWork({ from: work?.from ?? stored, to: { elements, pages, ...next } })
  const addPage = (): FormPage => {
    const tag = generateElementTag([...pages.map((one) => one.tag), ...elements.flatMap((element) => element.pageTag ?? [])], 'p')
    return { tag }
  }
  const saveField = (field: FormElement): boolean => {
    const changed = withField(elements, field, typeof editing === 'object' && editing ? editing : undefined)
    if ('option' in changed) {
      const values = { option: changed.option, field: changed.element.title ?? '' }
      openModal('info', { text: formatText('modals.confirm.optionHint', values) })
      return false
    }
    change({ elements: changed })
    return true
  }
  const remove = async (field: FormElement) => {
    if (elements.some((element) => element.tag !== field.tag && dependsOn(element, field.tag)))
      return openModal('info', { textId: 'modals.confirm.deleteHint' })
    const answered = (submissions ?? []).filter(({ answers }) => answers.some(({ tag, value }) => tag === field.tag && value !== '')).length
    if (await ask('modals.confirm.deleteField', { effects: [['answersToFormField', answered]] }))
      change({ elements: elements.filter(({ tag }) => tag !== field.tag) })
  }
  const close = () => {
    setWork(null)
    onClose()
  }
  const { isBusy, save } = useSaving(close)
  const saveWork = () => {
    if (!work) return onClose()
    const { from, to } = work
    const late = lateTitles(from, to, stored).map(({ title }) => title)
    void save(async () => {
      await saveDefinition(gid, current, inOrder(mergeDefinition(from, to, stored)))
      if (late.length > 0) tellRefusal({ textId: 'message.changedMeanwhile', words: late.join('\n') })
    })
  }

  return (
    <FormPlaceContext value={{ peer }}>
      <ModalFrame
        isOpen={isOpen}
        // What is on its way to the service isn't given up with the dialog.
        onClose={isBusy ? onClose : close}
        hasChanges={work !== null}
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
                const next = addPage()
                change({ pages: [...pages, next] })
                setPageTag(next.tag)
              }}
              data-testid="form-fields-newPage"
            >
              {text('modals.formFields.newPage')}
            </Button>
            <span className="flex-1" />
            <Button variant="contained" isBusy={isBusy} onPress={saveWork} data-testid="form-fields-save">
              {text('modals.formFields.save')}
            </Button>
          </>
        }
      >
        {page ? (
          <>
            <div className="flex items-center gap-1 border-dividerBorder border-b px-6 py-2">
              <span
                className="min-w-0 truncate font-medium text-sm text-typo-primary first-letter:uppercase"
                data-testid="form-fields-page"
              >
                {page.title || `${text('modals.formFields.page')}${localizeDigits(at + 1)}`}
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
                onMove={(ordered) => change({ elements: [...elements.filter((element) => element.pageTag !== page.tag), ...ordered] })}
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
                onPress={() => {
                  const first = addPage()
                  change({ pages: [first] })
                  setPageTag(first.tag)
                  setEditing('new')
                }}
                data-testid="form-fields-newField"
              >
                {text('form.newField')}
              </Button>
            }
          />
        )}
        {editing === 'page' && page && (
          <FormPageUpdateModal
            page={page}
            onClose={() => setEditing(null)}
            onSave={(next) => change({ pages: pages.map((one) => (one.tag === next.tag ? next : one)) })}
          />
        )}
        {editing && editing !== 'page' && page && (
          <FormFieldAddOrUpdateModal
            field={editing === 'new' ? null : editing}
            pageTag={page.tag}
            elements={elements}
            onClose={() => setEditing(null)}
            onSave={saveField}
          />
        )}
      </ModalFrame>
    </FormPlaceContext>
  )
}
