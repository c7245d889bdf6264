/*
 * Lets the user set the page address of a web channel together with its secret key. Both fields
 * are checked locally before saveAddress is called with the group id, and the dialog closes only
 * when that succeeds. One state variable drives both the busy button and the error message, so the
 * two never show together.
 */
import { useState } from 'react'
import { useIntl } from 'react-intl'
import { openModal } from '../../app/modals'
import { useGroup } from '../../app/peers/live'
import { TextField } from '../../ui/kit/components/fields/TextField'
import { IconButton } from '../../ui/kit/components/IconButton'
import { ModalFrame } from '../../ui/kit/components/ModalFrame'
import { Typography } from '../../ui/kit/components/Typography'
import { HelpIcon } from '../../ui/kit/icons'
import type { DialogProps } from '../../ui/main/modals/dialog'
import { addressOf, isPageAddress, isSecretKey, saveAddress } from './address'

/** Which page a web channel shows, and the key that its service shares with ours. The stored key is never shown again. */
export default function ConfigModal({ isOpen, onClose, gid }: DialogProps<'webChannelConfig'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const group = useGroup(gid)
  const [url, setUrl] = useState(() => (group && addressOf(group)) ?? '')
  // Starts empty even when a key is stored, so a valid key must be entered for every save, also
  // when only the address changes.
  const [secretKey, setSecretKey] = useState('')
  // False until the first attempt to save, so that the fields can hold back their errors while
  // somebody is still typing.
  const [showError, setShowError] = useState(false)
  const [state, setState] = useState<'idle' | 'saving' | 'failed'>('idle')
  // Both the check and the saving use the trimmed address, so blanks around a pasted one do no
  // harm.
  const address = url.trim()
  const save = async () => {
    // Has to come before the return below, or a refused attempt would give no hint of what is
    // wrong.
    setShowError(true)
    if (!isPageAddress(address) || !isSecretKey(secretKey)) return
    setState('saving')
    try {
      await saveAddress(gid, address, secretKey)
      onClose()
    } catch (error) {
      console.error('The page of a web channel was not changed', error)
      // Leaving 'saving' also frees the button, and the typed values are still there for another
      // attempt.
      setState('failed')
    }
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      titleFormattedMessageId="webChannel.setUrl"
      onSubmit={() => void save()}
      submitTextId="button.save"
      isBusy={state === 'saving'}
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
      {state === 'failed' && (
        <Typography role="alert" variant="body2" color="error">
          {text('common.simpleError')}
        </Typography>
      )}
    </ModalFrame>
  )
}
