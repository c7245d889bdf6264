/*
 * Sends money to whoever a typed, pasted or scanned code belongs to. All three ways end in
 * `typed`, and the code made from it is looked up both as a person and as a voucher. A person's
 * name unlocks the form below, while a voucher opens its own payment dialog and empties the field.
 * Scanner owns the camera for as long as it is mounted, that is while this tab is shown and no
 * name is known, and gives it back on leaving.
 */
import { useQuery } from '@tanstack/react-query'
import { useEffect, useRef, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsWalletAccount } from '../../../api'
import { openModal } from '../../../app/modals'
import { latinDigits } from '../../../app/texts'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { usePay } from '../payments'
import type { Receipt } from './Done'
import { MoneyForm } from './MoneyForm'

const TEXTS = 'modals.wallet.walletActions.bodies.transferByQrCode'

/** Money for whoever shows a code. It is scanned where the browser can read codes, and can always be pasted. */
export function TransferByCode({
  account,
  isShown,
  onDone,
}: {
  account: JsWalletAccount
  /** Otherwise the camera rests. */
  isShown: boolean
  onDone: (receipt: Receipt) => void
}) {
  const intl = useIntl()
  const pay = usePay({ isAsked: true })
  const [typed, setTyped] = useState('')
  // Digits of other scripts are turned into Latin ones, so ۱۲۳۴۵۶ and 123456 share one lookup and
  // one cache entry.
  const code = latinDigits(typed.trim())
  // Five characters ask nothing, the sixth starts both lookups. A code is normally unknown to at
  // least one of them, so a failure is an answer and isn't tried again.
  const options = { enabled: code.length >= 6, retry: false }
  const recipient = useQuery({ queryKey: ['getUserInfoByQRCode', code], queryFn: () => Api.getUserInfoByQRCode(code), ...options })
  const voucher = useQuery({ queryKey: ['getVoucher', code], queryFn: () => Api.getVoucher(code), ...options })
  const isVoucher = voucher.isSuccess
  // It says itself what is to be paid, and until when.
  useEffect(() => {
    if (!isVoucher) return
    openModal('voucherPayment', { reference: code })
    // Emptying the field makes isVoucher false again; without that the same code entered later
    // would change nothing and open nothing.
    setTyped('')
  }, [isVoucher, code])
  const { tenantCode, username, currencyCode } = account
  // Held back until the voucher lookup has ended, well or badly. If the person is found after 100
  // ms and the voucher answer takes 300, the form stays incomplete for the full 300, so nobody
  // pays a person while the code may still prove to be a voucher.
  const name = voucher.isFetched ? recipient.data : undefined
  return (
    <MoneyForm
      account={account}
      isIncomplete={!name}
      isLimited
      hasDescription
      submitTextId="wallet.transfer"
      send={async (amount, description) => {
        const trackingCode = await pay({ target: code, name: name!, amount, currencyCode }, (rid) =>
          Api.transferByQRCode(tenantCode, username, amount, code, description, rid),
        )
        if (trackingCode !== null)
          onDone({ textId: 'modals.wallet.trackingCode.texts.transfer', trackingCode, amount, currencyCode, description })
      }}
    >
      {!name && isShown && <Scanner onCode={setTyped} />}
      <TextField
        labelId="wallet.qrCode"
        value={typed}
        onChange={setTyped}
        isLatin
        autoFocus
        hint={name && intl.formatMessage({ id: `${TEXTS}.transferTo` }, { to: name })}
        error={recipient.isError && voucher.isFetched ? intl.formatMessage({ id: `${TEXTS}.errors.invalidQRCode` }) : null}
        showError
        testId="wallet-code"
      />
    </MoneyForm>
  )
}

interface Detector {
  detect(source: HTMLVideoElement): Promise<readonly { rawValue: string }[]>
}
/** Only some browsers have it. */
const { BarcodeDetector } = globalThis as { BarcodeDetector?: new (options: { formats: string[] }) => Detector }

function Scanner({ onCode }: { onCode: (code: string) => void }) {
  const intl = useIntl()
  const video = useRef<HTMLVideoElement>(null)
  // False from the start where codes can't be read or the browser offers no media devices; then a
  // note takes the place of the picture and the field below still works.
  const [hasCamera, setCamera] = useState(Boolean(BarcodeDetector && navigator.mediaDevices))
  const found = useRef(onCode)
  // The loop calls whatever is newest here, so a new onCode doesn't restart the camera.
  found.current = onCode
  useEffect(() => {
    if (!hasCamera || !BarcodeDetector) return
    const detector = new BarcodeDetector({ formats: ['qr_code'] })
    let stream: MediaStream | undefined
    let timer: ReturnType<typeof setTimeout>
    let isOver = false
    const stop = () => {
      for (const track of stream?.getTracks() ?? []) track.stop()
    }
    const look = async () => {
      // A failed look, for instance at a picture that isn't ready, counts as one without a code.
      const [code] = await detector.detect(video.current!).catch(() => [])
      if (isOver) return
      // The first code ends the loop. Otherwise the next look is planned 250 ms after this one has
      // finished, so slow looks never overlap.
      if (code) found.current(code.rawValue)
      else timer = setTimeout(look, 250)
    }
    const start = async () => {
      stream = await navigator.mediaDevices.getUserMedia({ video: { facingMode: 'environment' } })
      // The permission may be granted after leaving. The cleanup then ran while there was no
      // stream to stop, so it has to be stopped here, or the camera would stay on.
      if (isOver) return stop()
      video.current!.srcObject = stream
      await video.current!.play()
      await look()
    }
    start().catch((error) => {
      console.warn('No camera to scan with', error)
      // Turning hasCamera off also runs the cleanup, which stops a stream that was opened but
      // couldn't be played.
      if (!isOver) setCamera(false)
    })
    return () => {
      isOver = true
      clearTimeout(timer)
      stop()
    }
  }, [hasCamera])
  if (!hasCamera) return <p className="pb-4 text-sm text-typo-secondary">{intl.formatMessage({ id: `${TEXTS}.noScanner` })}</p>
  return (
    <figure className="mb-4">
      <video ref={video} muted playsInline className="aspect-video w-full rounded-xl bg-black object-cover" />
      <figcaption className="pt-2 text-center text-typo-secondary text-xs">{intl.formatMessage({ id: `${TEXTS}.description` })}</figcaption>
    </figure>
  )
}
