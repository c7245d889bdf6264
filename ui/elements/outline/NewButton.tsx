import { FormattedMessage } from 'react-intl'
import { Button } from '../../kit/components/Button'
import { AddIcon } from '../../kit/icons'

/** Floats above the lower end of an outline while it is edited. */
export const NewButton = ({ textId, onPress, testId }: { textId: string; onPress: () => void; testId: string }) => (
  <div className="pointer-events-none absolute inset-x-0 bottom-5 flex justify-center">
    <Button
      variant="contained"
      size="large"
      rounded="999px"
      startIcon={<AddIcon className="w-5" />}
      onPress={onPress}
      data-testid={testId}
      className="pointer-events-auto shadow-6"
    >
      <FormattedMessage id={textId} />
    </Button>
  </div>
)
