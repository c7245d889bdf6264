/*
 * Shows the own picture, name and tick, with a button that opens the editProfile dialog. A new
 * picture goes to changeAvatar, whose promise settles when the matching update arrives, when the
 * picture is refused or when the time is up; removing one goes straight to Api. The user comes
 * from the parent, and nothing is kept here.
 */
import { useIntl } from 'react-intl'
import { Api, type JsUser } from '../../../api'
import { openModal } from '../../../app/modals'
import { userPeer } from '../../../app/peers/peer'
import { EditableAvatar } from '../../elements/avatar/EditableAvatar'
import { Button } from '../../kit/components/Button'
import { cx } from '../../kit/components/cx'
import { getVerifiedInfo } from '../../kit/hooks/entities'
import { SuccessIcon } from '../../kit/icons'
import { EmojiText } from '../../kit/text/EmojiText'
import { changeAvatar } from '../profile/change-avatar'

/**
 * A name of up to 30 breaks over several lines, from 31 on it is cut off on one line. This is the
 * string's length in UTF-16 units, so an emoji counts as two or more. The full name stays in the
 * title.
 */
const LONG = 30

/** The own user as others see them. */
export function ProfileCard({ user }: { user: JsUser }) {
  const intl = useIntl()
  const { completeName } = user
  return (
    <div className="flex flex-col items-center gap-1 px-6 pt-3 pb-5 text-center">
      <EditableAvatar
        bigAvatar={user.bigAvatar ?? user.avatar}
        name={completeName}
        placeholder={user.placeholder}
        size="xxl"
        onChange={(picture) => changeAvatar(userPeer(user.id), picture)}
        onRemove={() => Api.removeMyAvatar()}
      />
      <h3 title={completeName} className="mt-2 flex max-w-72 items-center gap-1 font-medium text-base text-typo-primary leading-7">
        <span dir="auto" className={cx('min-w-0 select-text', completeName.length > LONG ? 'truncate' : 'break-words')}>
          <EmojiText text={completeName} />
        </span>
        {getVerifiedInfo(user).showTick && <SuccessIcon color="primary" className="w-4.5 shrink-0" />}
      </h3>
      <span className="text-primary text-xs">{intl.formatMessage({ id: 'modals.settings.profile.online' })}</span>
      <Button variant="contained" className="mt-3" data-testid="settings-editInfo-button" onPress={() => openModal('editProfile')}>
        {intl.formatMessage({ id: 'modals.settings.profile.editInfo' })}
      </Button>
    </div>
  )
}
