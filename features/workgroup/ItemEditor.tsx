import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsGroup } from '../../api'
import type { ItemBase } from '../../app/features/item-rows'
import { ask } from '../../app/modals'
import { useGroup } from '../../app/peers/live'
import type { UiPeer } from '../../app/peers/peer'
import { useGone } from '../../ui/elements/use-gone'
import { Button } from '../../ui/kit/components/Button'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import { typedWords, work } from './items'

/** The item that an editor was opened for: nothing for a new one, and while the items are being read. */
export const itemOf = <Item extends ItemBase>(items: readonly Item[] | undefined, rid: string | undefined): Item | undefined =>
  rid === undefined ? undefined : items?.find((item) => item.rid === rid)

/** Payments and working hours are changed by whoever wrote them and by administrators. */
export const isOwn = (item: ItemBase | undefined, group: JsGroup | null): boolean =>
  !item || item.senderId === Api.getUid() || !!group?.canEditAdmins

/** The dialog around the fields of a task, transaction or working time. */
export function ItemEditor({
  isOpen,
  onClose,
  peer,
  rid,
  items,
  texts,
  canDelete,
  viewedAs,
  what,
  hasChanges,
  onSubmit,
  testId,
  children,
}: {
  isOpen: boolean
  onClose: () => void
  peer: UiPeer
  rid: string | undefined
  /** Those of the item's kind. */
  items: readonly ItemBase[] | undefined
  /** The message ids "….modalTitle.add" and "….modalTitle.update" name the dialog. */
  texts: string
  canDelete?: boolean
  /** The title where somebody else's item can only be looked at. */
  viewedAs?: string | false
  /** Its words, for the question before it is deleted. */
  what?: string | undefined
  hasChanges: boolean
  onSubmit: () => void
  testId: string
  children: ReactNode
}) {
  const intl = useIntl()
  const isGone = Boolean(rid && items && !itemOf(items, rid))
  useGone(isGone, { isOpen, onClose }, undefined, typedWords)
  const isMember = useGroup(peer.id)?.isMember
  if (!items || isGone) return null
  const remove = async () => {
    if (!rid || !(await ask('modals.confirm.deleteItem', { what }))) return
    work.remove(peer, [rid])
    onClose()
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={hasChanges}
      width="xs"
      titleFormattedMessageId={viewedAs || `${texts}.modalTitle.${rid ? 'update' : 'add'}`}
      onSubmit={isMember && !viewedAs ? onSubmit : undefined}
      testId={testId}
      foot={
        isMember &&
        !viewedAs && (
          <>
            {rid && canDelete && (
              <Button color="error" className="me-auto" onPress={() => void remove()} data-testid={`${testId}-delete`}>
                {intl.formatMessage({ id: 'button.delete' })}
              </Button>
            )}
            <Button type="submit" variant="contained" data-testid={`${testId}-save`}>
              {intl.formatMessage({ id: 'button.save' })}
            </Button>
          </>
        )
      }
    >
      {!isMember && (
        <p role="alert" className="mb-3 text-error text-sm">
          {intl.formatMessage({ id: 'compose.notGroupMember' })}
        </p>
      )}
      {children}
    </ModalFrame>
  )
}
