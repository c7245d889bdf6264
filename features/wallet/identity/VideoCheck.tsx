/*
 * Leads a person through the steps of an identity check and sends a picture and a video at the
 * end. The status query decides where to begin, and from the first move on the local step wins
 * over it. The serial step yields the upload address and order id, the photo step the picture, and
 * the video step triggers the upload that needs them all. Small forms for price, person and serial
 * share StepForm, which guards against double submits. Refusals go through fail, which starts
 * again at the price when the check has expired.
 */
import { useQuery } from '@tanstack/react-query'
import { type ReactNode, useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsError, type JsPersonalInfoCheck } from '../../../api'
import { capital, formatDate, getMessages, isJalali, latinDigits } from '../../../app/texts'
import { Button } from '../../../ui/kit/components/Button'
import { cx } from '../../../ui/kit/components/cx'
import { EmptyScreen } from '../../../ui/kit/components/EmptyScreen'
import { Failure } from '../../../ui/kit/components/Failure'
import { CodeField } from '../../../ui/kit/components/fields/CodeField'
import { DateField } from '../../../ui/kit/components/fields/DateField'
import { TextField } from '../../../ui/kit/components/fields/TextField'
import { ModalFoot, ModalFrame } from '../../../ui/kit/components/ModalFrame'
import { Typography } from '../../../ui/kit/components/Typography'
import { queryClient } from '../../../ui/kit/query'
import type { DialogProps } from '../../../ui/main/modals/dialog'
import { moneyText, useAccounts } from '../accounts'
import { PhotoStep, VideoStep } from './camera'
import { STEPS, type Step, stepOf } from './steps'

const TEXTS = 'modals.wallet.walletAuth'

/** What the service says when a check took too long: it begins anew. */
const EXPIRED = { tag: 'TOKEN_EXPIRED' }
/**
 * Compares the tag and not the object, so both an error of the Api and the EXPIRED constant thrown
 * by send are recognised; null and undefined count as not expired.
 */
const isExpired = (error: unknown): boolean => (error as JsError | null | undefined)?.tag === EXPIRED.tag

/** Message id of a refusal. */
function refusalText(error: unknown): string {
  // The tag becomes part of a message id, and a tag without a message, or an error without a tag,
  // falls back to the UNKNOWN text.
  const id = `${TEXTS}.errors.${(error as JsError | undefined)?.tag}`
  return id in getMessages() ? id : `${TEXTS}.errors.UNKNOWN`
}

/** Checks an identity by document, picture and video; a check that was begun goes on where it stopped. */
export default function VideoCheck({ isOpen, onClose }: DialogProps<'walletAuth'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  // With no cache time an old answer isn't kept after closing, so each opening asks where the
  // check stands. Refetching on focus is off, so that changing windows in the middle of a check
  // doesn't ask again.
  const status = useQuery({
    queryKey: ['walletAuthInfo'],
    queryFn: () => Api.checkAuthentication(),
    staleTime: 0,
    gcTime: 0,
    refetchOnWindowFocus: false,
  })
  // Null until the person moves or a check expires; after that the step from the status query no
  // longer counts.
  const [moved, setStep] = useState<Step | null>(null)
  const [upload, setUpload] = useState<JsPersonalInfoCheck | null>(null)
  // Held here and not in PhotoStep, which is gone by the time the video is sent.
  const [picture, setPicture] = useState<Blob | null>(null)
  const [failure, setFailure] = useState<string | null>(null)
  const isOver = isExpired(status.error)
  // An expired check starts at the price. An answer with a truthy status gives no step, and the
  // message that the person is authenticated appears instead.
  const known = isOver ? 'price' : status.data && !status.data.status ? stepOf(status.data.statusType) : null
  // The picture isn't kept over a restart.
  const step = moved ?? known
  // A resumed check has no fresh serial answer, so the upload data comes from the status; a new
  // serial answer takes precedence.
  const target = upload ?? status.data

  const fail = (error: unknown) => {
    console.error('The identity check was refused', error)
    setFailure(refusalText(error))
    if (!isExpired(error)) return
    // The address for the pictures belongs to the check that is over.
    setUpload(null)
    setStep('price')
  }
  const go = (next: Step) => {
    setFailure(null)
    setStep(next)
  }
  // Rejects on failure and leaves the handling to its caller. The picture is there because
  // VideoStep is rendered only with one.
  const send = async (video: Blob) => {
    const body = new FormData()
    body.append('selfPicture', picture!, 'picture.jpg')
    body.append('selfVideo', video, 'video.mp4')
    body.append('orderId', target!.orderId)
    // No Content-Type is set on purpose: for a FormData body the browser writes it itself, with
    // the boundary the parts need.
    const answer = await fetch(target!.uploadUrl, { method: 'POST', body, headers: { Authorization: target!.headers[0]?.value ?? '' } })
    // The refusal comes as plain text, so an expiry is found by searching it and thrown as
    // EXPIRED, which isExpired then knows by its tag.
    if (!answer.ok)
      throw (await answer.text()).includes('TOKEN_EXPIRED') ? EXPIRED : new Error(`The pictures were refused: ${answer.status}`)
    void queryClient.invalidateQueries({ queryKey: ['getWalletUserInfo'] })
    go('sent')
  }
  // Is -1 when there is no step or the step isn't in STEPS, and the dots are then hidden. On the
  // third entry place is 2: three dots are coloured and the label begins with 3.
  const place = STEPS.indexOf(step as (typeof STEPS)[number])
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="xs"
      isBare
      titleFormattedMessageId={step === 'photo' ? `${TEXTS}.takePicture` : step === 'video' ? `${TEXTS}.takeVideo` : `${TEXTS}.modalTitle`}
      testId="wallet-video-check"
    >
      {place >= 0 && (
        <div
          className="flex justify-center gap-2 pt-2"
          role="img"
          aria-label={`${intl.formatNumber(place + 1)} / ${intl.formatNumber(STEPS.length)}`}
        >
          {STEPS.map((one, index) => (
            <span key={one} className={cx('size-2 rounded-full', index <= place ? 'bg-primary' : 'bg-field')} />
          ))}
        </div>
      )}
      {failure && <Failure error textId={failure} className="px-6 pt-4" />}
      {status.isPending && <EmptyScreen isBusy />}
      {isOver && !moved && <Failure error textId={refusalText(status.error)} className="px-6 pt-4" />}
      {status.isError && !step && (
        <EmptyScreen
          text={capital(text(refusalText(status.error)))}
          action={<Button onPress={() => void status.refetch()}>{text('button.retry')}</Button>}
        />
      )}
      {status.data?.status && <EmptyScreen text={text(`${TEXTS}.authenticatedMessage`)} />}
      {step === 'price' && <Price onNext={() => go('person')} />}
      {step === 'person' && <Person onNext={() => go('serial')} onFail={fail} />}
      {step === 'serial' && (
        <Serial
          onNext={(answer) => {
            setUpload(answer)
            go('photo')
          }}
          onFail={fail}
        />
      )}
      {(step === 'photo' || (step === 'video' && !picture)) && (
        <PhotoStep
          onNext={(taken) => {
            setPicture(taken)
            go('video')
          }}
        />
      )}
      {step === 'video' && picture && (
        <VideoStep
          onNext={(video) =>
            send(video).catch((error) => {
              // An expired check goes back to the price. After other failures the step stays, and
              // with it the recorded video, so the same one can be sent again. As the error is
              // caught here, VideoStep's wait ends normally and its button is freed.
              if (isExpired(error)) return fail(error)
              console.error('The identity check was not sent', error)
              setFailure(`${TEXTS}.incompleteWarning`)
            })
          }
        />
      )}
      {(step === 'sent' || step === 'waiting') && (
        <EmptyScreen
          text={capital(text(`${TEXTS}.${step === 'sent' ? 'successWarning' : 'authInProgress'}`))}
          action={<Button onPress={onClose}>{text(`${TEXTS}.close`)}</Button>}
        />
      )}
      {step === 'rejected' && (
        <EmptyScreen
          text={capital(text(`${TEXTS}.authRejected`))}
          action={<Button onPress={() => go('price')}>{text('button.retry')}</Button>}
        />
      )}
    </ModalFrame>
  )
}

/** What a step asks for, and the way on. */
function StepForm({ isReady = true, onNext, children }: { isReady?: boolean; onNext: () => unknown; children: ReactNode }) {
  const intl = useIntl()
  const [isBusy, setBusy] = useState(false)
  return (
    <form
      noValidate
      className="flex min-h-0 flex-1 flex-col"
      onSubmit={async (event) => {
        event.preventDefault()
        // A form can also be submitted by the Enter key, so the disabled button alone wouldn't
        // hold back an unready or repeated submit.
        if (!isReady || isBusy) return
        setBusy(true)
        // There is no catch here: a rejection would leave the form busy. Person and Serial
        // therefore hand their refusals to onFail, and the promise they return resolves.
        await onNext()
        setBusy(false)
      }}
    >
      <div className="min-h-0 flex-1 overflow-y-auto px-6 pt-5 text-sm text-typo-primary leading-6">{children}</div>
      <ModalFoot>
        <Button type="submit" variant="contained" disabled={!isReady} isBusy={isBusy} data-testid="wallet-check-next">
          {intl.formatMessage({ id: 'button.next' })}
        </Button>
      </ModalFoot>
    </form>
  )
}

function Price({ onNext }: { onNext: () => void }) {
  const intl = useIntl()
  const config = useQuery({ queryKey: ['brandConfigs'], queryFn: () => Api.getBrandConfigs() })
  const accounts = useAccounts()
  // A missing price, or one that isn't a number, counts as 0, and then the sentence about the
  // price is left out.
  const price = Number(config.data?.authenticationPrice ?? 0) || 0
  // Only the first account's balance counts: a price of 5000 against 3000 blocks the way on. While
  // accounts load the balance is taken as 0, which is why the warning waits for them.
  const isShort = price > Number(accounts.data?.[0]?.balance ?? 0)
  const priced = (id: string) => intl.formatMessage({ id: `${TEXTS}.${id}` }, { price: moneyText(price) })
  return (
    <StepForm isReady={!config.isPending && !accounts.isPending && !isShort} onNext={onNext}>
      {price > 0 && <p className="pb-3">{priced('authPrice')}</p>}
      <p>{priced('authExpireWarning')}</p>
      {isShort && !accounts.isPending && (
        <Typography role="alert" variant="body2" color="error" className="pt-3">
          {priced('notEnoughBalanceWarning')}
        </Typography>
      )}
    </StepForm>
  )
}

function Person({ onNext, onFail }: { onNext: () => void; onFail: (error: unknown) => void }) {
  const [code, setCode] = useState('')
  const [birth, setBirth] = useState<number | null>(null)
  // The date is written in the calendar the person uses. StepForm doesn't call this before a birth
  // date is chosen, so birth isn't null here.
  const next = () => Api.startAuthentication(code, formatDate(birth!, isJalali() ? 'jYYYY/jMM/jDD' : 'YYYY/MM/DD')).then(onNext, onFail)
  return (
    <StepForm isReady={code.length === 10 && birth !== null} onNext={next}>
      <CodeField
        labelId={`${TEXTS}.nationalCode`}
        value={code}
        onChange={setCode}
        maxLength={10}
        required
        autoFocus
        testId="wallet-check-code"
      />
      <DateField labelId={`${TEXTS}.birthDate`} value={birth} onChange={setBirth} disableFuture required testId="wallet-check-birth" />
    </StepForm>
  )
}

function Serial({ onNext, onFail }: { onNext: (answer: JsPersonalInfoCheck) => void; onFail: (error: unknown) => void }) {
  const [serial, setSerial] = useState('')
  // Spaces alone don't count as a serial, and spaces around one are cut off before it is sent.
  return (
    <StepForm isReady={serial.trim() !== ''} onNext={() => Api.checkPersonalInfo(latinDigits(serial.trim())).then(onNext, onFail)}>
      <TextField
        labelId={`${TEXTS}.nationalCardSerial`}
        value={serial}
        onChange={setSerial}
        isLatin
        required
        autoFocus
        testId="wallet-check-serial"
      />
    </StepForm>
  )
}
