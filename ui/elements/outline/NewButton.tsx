import { useIntl } from 'react-intl'
import { Button } from '../../kit/components/Button'
import { AddIcon } from '../../kit/icons'

interface NewButtonProps {
  textId: string
  onPress: () => void
  testId: string
}

/** Stands in the middle of an empty outline: whoever makes it should not have to look for the way in. */
export const FirstButton = ({ textId, onPress, testId }: NewButtonProps) => (
  <Button variant="contained" size="large" startIcon={<AddIcon className="w-5" />} onPress={onPress} data-testid={testId}>
    {useIntl().formatMessage({ id: textId })}
  </Button>
)

/** Floats above the lower end of an outline while it is edited. */
export const NewButton = ({ textId, onPress, testId }: NewButtonProps) => (
  <div className="pointer-events-none absolute inset-x-0 bottom-5 z-2 flex justify-center">
    <Button
      variant="contained"
      size="large"
      rounded="999px"
      startIcon={<AddIcon className="w-5" />}
      onPress={onPress}
      data-testid={testId}
      className="pointer-events-auto shadow-6"
    >
      {useIntl().formatMessage({ id: textId })}
    </Button>
  </div>
)
