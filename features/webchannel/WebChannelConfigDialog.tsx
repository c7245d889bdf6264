/*
 * Edits the page address and the secret key of a web channel, with useRequest running the save and
 * supplying its busy state and error. A press of the button first reveals the errors of the fields
 * and starts the request only if both values pass. The frame is also told whether anything differs
 * from the stored state.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { openModal } from '../../app/modals'
import { useGroup } from '../../app/peers/live'
import { Failure } from '../../ui/kit/components/Failure'
import { useKept } from '../../ui/kit/components/fields/draft'
import { TextField } from '../../ui/kit/components/fields/TextField'
import { IconButton } from '../../ui/kit/components/IconButton'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import { useRequest } from '../../ui/kit/hooks/request'
import { HelpIcon } from '../../ui/kit/icons'
import type { DialogProps } from '../../ui/main/modals/dialog'
import { addressOf, isPageAddress, isSecretKey, saveAddress } from './address'

/** Which page a web channel shows, and the key that its service shares with ours. The stored key is never shown again. */
export default function WebChannelConfigDialog({ isOpen, onClose, gid }: DialogProps<'webChannelConfig'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const group = useGroup(gid)
  const [url, setUrl] = useKept('url', () => (group && addressOf(group)) ?? '')
  // Held in plain state, unlike the address above, so the secret is not handed to useKept. It
  // starts empty and must be typed for every save.
  const [secretKey, setSecretKey] = useState('')
  const [showError, setShowError] = useState(false)
  const address = url.trim()
  const { isBusy, error, run } = useRequest('The page of a web channel was not changed', async () => {
    await saveAddress(gid, address, secretKey)
    // Reached only when the saving succeeded. A rejection skips it, so the dialog stays open with
    // its fields filled and the Failure at the end shows the error.
    onClose()
  })
  const save = () => {
    // Set before the check, so that a refused attempt shows which field is at fault.
    setShowError(true)
    if (isPageAddress(address) && isSecretKey(secretKey)) void run()
  }
  // For hasChanges the address is compared as typed, not trimmed, so even an added blank counts as
  // a change, and so does a single character of the key. A group without an address compares as an
  // empty string, which leaves an untouched form unchanged.
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      hasChanges={url !== ((group && addressOf(group)) ?? '') || secretKey !== ''}
      width="xs"
      titleFormattedMessageId="webChannel.setUrl"
      onSubmit={save}
      submitTextId="button.save"
      isBusy={isBusy}
      testId="web-channel-config"
    >
      <TextField
        label="URL"
        value={url}
        onChange={setUrl}
        type="url"
        placeholder="https://"
        required
        autoFocus
        error={address && !isPageAddress(address) ? text('webChannel.urlError') : null}
        showError={showError}
        end={
          <IconButton size="small" aria-label={text('webChannel.help')} onPress={() => openModal('webChannelHelp')}>
            <HelpIcon color="#4F8EF5" className="w-5" />
          </IconButton>
        }
        testId="web-channel-url"
      />
      <TextField
        label="secretKey"
        value={secretKey}
        onChange={setSecretKey}
        type="password"
        autoComplete="new-password"
        required
        error={secretKey && !isSecretKey(secretKey) ? text('webChannel.secretKeyError') : null}
        showError={showError}
        testId="web-channel-secret"
      />
      <Failure error={error} />
    </ModalFrame>
  )
}
