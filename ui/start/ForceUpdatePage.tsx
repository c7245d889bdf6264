import { useEffect, useState } from 'react'
import { useIntl } from 'react-intl'
import { Navigate, useNavigate } from 'react-router'
import { replaceRoute } from '../../app/account/login'
import { isDesktop, onHost, toHost } from '../../app/host'
import { tell } from '../../app/notices'
import { whenNewestIsHere } from '../../app/start/version'
import { Button } from '../kit/components/Button'
import { Typography } from '../kit/components/Typography'

const FORCE_UPDATE_DELAY = 900_000
/** An update found right at the start cannot be put off: nobody is in the middle of anything. */
const AT_START = 10_000

let isDemanded = false

/** Leaves everything for the page below. */
export function demandUpdate(): void {
  isDemanded = true
  replaceRoute('/forceupdatepage')
}

/** The new version must be installed. A link to this page leads home: after a start the updater asks again by itself. */
export const ForceUpdatePage = () => (isDemanded ? <Demand /> : <Navigate to="/" replace />)

function Demand() {
  const intl = useIntl()
  const navigate = useNavigate()
  const [canWait] = useState(() => performance.now() >= AT_START)
  const [isInstalling, setInstalling] = useState(false)
  const text = (id: string) => intl.formatMessage({ id })
  useEffect(() => onHost('install refused', () => tell('modal.update.fetchedAgain')), [])
  const install = () => {
    if (isDesktop()) return toHost('quit and install')
    setInstalling(true)
    void whenNewestIsHere().then(() => {
      replaceRoute('/im')
      location.reload()
    })
  }
  const putOff = () => {
    // Not ended with this page: it must come back wherever the person is then.
    setTimeout(() => navigate('/forceupdatepage'), FORCE_UPDATE_DELAY)
    navigate('/im', { replace: true })
  }
  return (
    <main className="main flex h-screen items-center justify-center bg-background-background p-4">
      <section className="flex w-full max-w-md flex-col gap-4 rounded-2xl bg-background-backgroundPaper p-6 shadow-4">
        <Typography variant="subtitle1" component="h1" fontWeight="bold">
          {text('modals.forceUpdate.modalTitle')}
        </Typography>
        <Typography variant="body2" className="leading-7">
          {text('modals.forceUpdate.main')}
        </Typography>
        <div className="mt-2 flex flex-wrap justify-end gap-2">
          {canWait && (
            <Button variant="outlined" onPress={putOff}>
              {text('modals.forceUpdate.giveMeTime')}
            </Button>
          )}
          <Button variant="contained" onPress={install} isBusy={isInstalling} data-testid="install-update" className="min-w-24">
            {text('button.install')}
          </Button>
        </div>
      </section>
    </main>
  )
}
