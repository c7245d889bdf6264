import { type ReactNode, useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { SharedDB } from '../../../app/storage/shared'
import { Button } from '../../kit/components/Button'
import { cx } from '../../kit/components/cx'

/** The finger with which the texts begin would point past what is framed here. */
const FINGER = /^👆\s*/u

/** Points at a part of a page and says what it is for, the first time that somebody comes to this place. */
export function Guide({ place, step, children }: { place: string; step: string; children: ReactNode }) {
  const intl = useIntl()
  const [isShown, setShown] = useState(false)
  useEffect(() => {
    let isHere = true
    const show = async () => {
      if ((await SharedDB.getTourStatus(place))?.status || !isHere) return
      setShown(true)
      await SharedDB.addTourData(place, true)
    }
    show().catch((error) => console.warn('Whether the guide was seen is not known', error))
    return () => {
      isHere = false
    }
  }, [place])
  if (!isShown) return children
  const isRound = intl.formatMessage({ id: `tour.${step}.type` }) === 'CIRCLE'
  const text = intl.formatMessage(
    { id: `tour.${step}.desc` },
    { strong: (words) => <strong className="font-medium text-typo-primary">{words}</strong> },
  )
  return (
    <div className={cx('pt-3 outline-2 outline-primary -outline-offset-4', isRound ? 'rounded-full' : 'rounded-2xl')}>
      <div role="note" className="flex flex-col items-end gap-1 px-6 pb-2 text-sm text-typo-secondary leading-6" data-testid="guide">
        <p className="w-full whitespace-pre-line">
          {[text].flat().map((part) => (typeof part === 'string' ? part.replace(FINGER, '') : part))}
        </p>
        <Button size="small" onPress={() => setShown(false)}>
          {intl.formatMessage({ id: 'button.ok' })}
        </Button>
      </div>
      {children}
    </div>
  )
}
