/*
 * Lets an editor choose the page an item opens, and later carries that choice out. `PageLink` is a
 * controlled form that reports each change as a whole `PageChoice`; `linkPage` takes such a choice
 * and renames, creates or reattaches a page. Pages hang on items through `parent_id`, and the
 * value `FREE` there marks one that no item opens.
 */
import { useIntl } from 'react-intl'
import { capital } from '../../../app/texts'
import { RadioField } from '../../../ui/kit/components/fields/choices'
import { Select } from '../../../ui/kit/components/fields/Select'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { FREE } from '../rules'
import { addPage, detachPages, type Page, type RowItem, type Showcase, showcaseItems } from '../showcase'

/**
 * UPDATE renames the page already linked, CREATE makes a new one, and ORPHAN takes a page that is
 * free.
 */
export type LinkMode = 'UPDATE' | 'CREATE' | 'ORPHAN'

/**
 * Title and free page are held side by side, so switching the mode back and forth loses neither.
 */
export interface PageChoice {
  mode: LinkMode
  title: string
  /** Of the pages that nothing opens. */
  freePage: string | null
}

/** Which page an item opens: a new one, its own under another title, or one that nothing opens any more. */
export function PageLink({
  showcase,
  linked,
  value,
  onChange,
  autoFocus,
}: {
  showcase: Showcase
  /**
   * Undefined while the item opens no page; the choice to rename is then not offered.
   */
  linked: Page | undefined
  value: PageChoice
  onChange: (value: PageChoice) => void
  autoFocus: boolean
}) {
  const intl = useIntl()
  const text = (id: string) => capital(intl.formatMessage({ id: `modals.showcaseEditImageItem.${id}` }))
  // With none free, the third choice is disabled.
  const free = showcase.pages.filter(({ parent_id }) => parent_id === FREE)
  return (
    <div className="flex flex-col gap-2">
      <RadioField<LinkMode>
        label={text('internalShowcaseLink')}
        value={value.mode}
        onChange={(mode) => mode && onChange({ ...value, mode })}
        options={[
          ...(linked ? [{ id: 'UPDATE' as const, label: text('editExistingShowcaseHint') }] : []),
          { id: 'CREATE', label: text('noOrphanShowcaseHint') },
          { id: 'ORPHAN', label: text('useOrphanShowcaseHint'), disabled: free.length === 0 },
        ]}
        testId="showcase-page-mode"
      />
      {value.mode === 'ORPHAN' ? (
        <Select
          label={text('chooseOrphanShowcaseHint')}
          value={value.freePage}
          onChange={(freePage) => onChange({ ...value, freePage })}
          options={free.map(({ rid, title }) => ({ id: rid, label: title || text('noName') }))}
        />
      ) : (
        <TextField
          label={text('showcaseTitle')}
          value={value.title}
          onChange={(title) => onChange({ ...value, title })}
          autoFocus={autoFocus}
          testId="showcase-page-title"
        />
      )}
      <p className="text-typo-secondary text-xs leading-5">{text('internalShowcaseManagement')}</p>
    </div>
  )
}

/** Gives an item the page that was chosen for it. `seen` is what stood there before. */
export async function linkPage(
  showcase: Showcase,
  { rid }: RowItem,
  linked: Page | undefined,
  choice: PageChoice,
  seen: PageChoice | undefined,
): Promise<void> {
  const { peer } = showcase
  const { mode, freePage } = choice
  // Trimmed before the comparison below, so added spaces around the title do not count as a
  // change.
  const title = choice.title.trim()
  if (mode === 'UPDATE' && linked) {
    // An unchanged title sends nothing. The title seen at the start goes along as `seen` when the
    // caller has it.
    if (title !== linked.title)
      await showcaseItems.change(peer, 'admin_showcase', linked.rid, { title }, { ...(seen && { seen: { title: seen.title } }) })
    return
  }
  // Nothing was picked from the list, so the item keeps the page it has. This must come before
  // detaching, or the item would lose its page and get none in return.
  if (mode === 'ORPHAN' && !freePage) return
  // All of it is kept at once, also without a connection.
  const detached = detachPages(showcase, [rid])
  // The detaching above has been started but not awaited, so this step does not wait for it to
  // finish.
  if (mode === 'CREATE' || !freePage) addPage(peer, rid, title)
  else await showcaseItems.change(peer, 'admin_showcase', freePage, { parent_id: rid })
  // Awaited last, so the caller's promise also covers the detaching and its failure.
  await detached
}
