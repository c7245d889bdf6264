/*
 * Shows the name of the person or group that an item opens and lets the user choose another. The
 * uid is split into id and type, the matching entity supplies the name, and a choice made in the
 * search dialog goes straight to onChange.
 */
import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import { Api } from '../../../api'
import { openModal } from '../../../app/modals'
import { Button } from '../../../ui/kit/components/Button'
import { useEntity } from '../../../ui/kit/hooks/entities'
import { EmojiText } from '../../../ui/kit/text/EmojiText'

/** Whom the item opens. A web channel also gets what `children` edits. */
export function Target({ uid, onChange, children }: { uid: string; onChange: (uid: string) => void; children: ReactNode }) {
  const intl = useIntl()
  const { id, type } = Api.getPeerFromUniqueId(uid || '0')
  // Both lookups run as hooks on each render, whatever the type. Without a uid the id stems from
  // the "0" fallback, so the user condition also demands a uid.
  const { data: user } = useEntity(id, 'user', type === 'user' && !!uid)
  const { data: known } = useEntity(id, 'group', type === 'group')
  const group = type === 'group' ? known : null
  return (
    <div className="flex flex-col gap-2">
      <div className="flex items-center gap-3">
        <bdi className="min-w-0 flex-1 truncate text-sm text-typo-primary" data-testid="showcase-item-target">
          <EmojiText text={(uid && (type === 'group' ? group?.name : user?.completeName)) || ''} />
        </bdi>
        <Button
          variant="tonal"
          size="small"
          onPress={() => openModal('showcaseCategoryItemAdd', { callback: onChange })}
          data-testid="showcase-item-choose"
        >
          {intl.formatMessage({ id: 'button.choose' })}
        </Button>
      </div>
      {group?.type === 'webchannel' && children}
    </div>
  )
}
