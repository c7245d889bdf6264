/*
 * Edits the title of a row and, for a list, its description and entries. Three components narrow
 * the way from ids to data: the group is found first, then its showcase and row, and only then is
 * the editor mounted with both present. Title and description are a draft that is sent on submit,
 * while adding and removing entries takes effect at once and does not wait for saving.
 */
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { ask, openModal } from '../../../app/modals'
import { useGroup } from '../../../app/peers/live'
import { personName } from '../../../app/peers/people'
import { capital } from '../../../app/texts'
import { useGone } from '../../../ui/elements/use-gone'
import { useHandingOver } from '../../../ui/elements/use-saving'
import { Button } from '../../../ui/kit/components/Button'
import { useDraft } from '../../../ui/kit/components/fields/draft'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { IconButton } from '../../../ui/kit/components/IconButton'
import { ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { AddIcon, DeleteIcon } from '../../../ui/kit/icons'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { PeerEntry } from '../RowView'
import { ShowcaseRowType } from '../rules'
import {
  addItem,
  itemsOf,
  type Row,
  type RowItem,
  removeItems,
  type Showcase,
  showcaseItems,
  showcaseWords,
  useShowcase,
} from '../showcase'

/** What a row is called, and whom a list names. */
export default function RowModal({ gid, rowId, ...frame }: DialogProps<'showcaseEditRow'>) {
  // Nothing is drawn until the group is there, so `Found` can rely on having one.
  const group = useGroup(gid)
  return group && <Found group={group} rowId={rowId} {...frame} />
}

type Frame = { isOpen: boolean; onClose: () => void }

/**
 * Kept apart from the default export because `useShowcase` needs a group and hooks cannot be
 * called conditionally.
 */
function Found({ group, rowId, ...frame }: Frame & { group: Showcase['group']; rowId: string }) {
  const showcase = useShowcase(group)
  // Looked up again on each render, so the editor gets the current row, and a row that disappears
  // is noticed.
  const row = showcase?.rows.find(({ rid }) => rid === rowId)
  // The row counts as gone only once the showcase is there without it. Testing `!row` alone would
  // take a showcase that is still loading for a deleted row.
  useGone(!!showcase && !row, frame, undefined, showcaseWords)
  return showcase && row ? <Editor showcase={showcase} row={row} {...frame} /> : null
}

/**
 * Mounted only with a row at hand, so the draft starts from real values.
 */
function Editor({ showcase, row, isOpen, onClose }: Frame & { showcase: Showcase; row: Row }) {
  const intl = useIntl()
  const isList = row.type === ShowcaseRowType.LIST
  // Picks the group of messages for all texts below, the window title included; both groups
  // therefore need the ids used for either kind.
  const name = isList ? 'showcaseEditList' : 'showcaseEditRow'
  const text = (id: string) => intl.formatMessage({ id: `modals.${name}.${id}` })
  // `desc` is in the draft for every row type, but only a list has a field for it, so for other
  // rows it stays unchanged. On submit `changes` is sent together with `seen`, and without changes
  // nothing is sent.
  const { fields, set, changes, seen, hasChanges } = useDraft({ title: row.title, desc: row.desc })
  const handOver = useHandingOver(onClose)
  const remove = async ({ rid, uid }: RowItem) => {
    // The unique id tells whether the entry is a group or a person, which decides where its name
    // comes from. An entry without a `uid` is looked up as '0'.
    const { id, type } = Api.getPeerFromUniqueId(uid || '0')
    const what = type === 'group' ? Api.getGroup(id)?.name : personName(id)
    // Waits for the answer before removing; a refusal leaves the entry in place. Closing the
    // window without saving does not bring a removed entry back.
    if (await ask('modals.confirm.deleteShowcaseCategoryItem', { what })) removeItems(showcase, [rid])
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={hasChanges}
      width={isList ? 'sm' : 'xs'}
      fullScreenBelow={isList ? 'sm' : 'never'}
      titleFormattedMessageId={`modals.${name}.modalTitle`}
      onSubmit={() => handOver(hasChanges ? showcaseItems.change(showcase.peer, 'admin_row', row.rid, changes, { seen }) : undefined)}
      submitTextId="button.save"
      testId="showcase-edit-row"
    >
      <TextField
        label={text('title')}
        hint={text('titleHelper')}
        value={fields.title}
        onChange={(title) => set('title', title)}
        autoFocus
        testId="showcase-row-title"
      />
      {isList && (
        <>
          <TextField label={text('desc')} hint={text('descHelper')} value={fields.desc} onChange={(desc) => set('desc', desc)} lines={2} />
          <div className="flex items-center gap-3 pt-3">
            <div className="min-w-0 flex-1">
              <h3 className="font-semibold text-sm text-typo-primary">{capital(text('listItems'))}</h3>
              <p className="text-typo-secondary text-xs leading-5">{capital(text('listItemsDesc'))}</p>
            </div>
            <Button
              variant="tonal"
              size="small"
              startIcon={<AddIcon className="w-5" />}
              data-testid="showcase-list-add"
              onPress={() => openModal('showcaseCategoryItemAdd', { callback: (uid) => addItem(showcase.peer, row.rid, { uid }) })}
            >
              {intl.formatMessage({ id: 'button.add' })}
            </Button>
          </div>
          <ul>
            {itemsOf(showcase, row.rid).map((item) => (
              <li key={item.rid} className="flex items-center">
                <PeerEntry item={item} className="pointer-events-none min-w-0 flex-1 text-start" />
                <IconButton aria-label={intl.formatMessage({ id: 'common.delete' })} onPress={() => void remove(item)}>
                  <DeleteIcon color="secondary" fontSize="small" />
                </IconButton>
              </li>
            ))}
          </ul>
        </>
      )}
    </ModalFrame>
  )
}
