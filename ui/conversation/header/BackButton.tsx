import { useLocation } from 'react-router'
import { parentPath } from '../../../app/peers/routes'
import { IconButton } from '../../kit/components/IconButton'
import { useBreakpoint } from '../../kit/hooks/layout'
import { useGoUp } from '../../kit/hooks/router'
import { ArrowBackIcon } from '../../kit/icons'
import { useKitTexts } from '../../kit/texts'

export const HEADER = 'flex h-(--toolbar-height) shrink-0 items-center border-dividerBorder border-b bg-background-backgroundPaper'

/** Where the list of conversations and the conversation take turns. */
export const useIsNarrow = () => ['mobile', 'tablet'].includes(useBreakpoint())

export function BackButton() {
  const text = useKitTexts()
  const { pathname, search } = useLocation()
  const goUp = useGoUp()
  if (!useIsNarrow()) return null
  return (
    <IconButton aria-label={text('back')} tooltip={false} onPress={() => goUp(parentPath(pathname), search)} data-testid="back">
      <ArrowBackIcon />
    </IconButton>
  )
}

/** While it isn't known yet whose conversation it is, one can turn back all the same. */
export const EmptyHeader = () => (
  <header className={`${HEADER} px-2`}>
    <BackButton />
  </header>
)
