import { FormattedMessage } from 'react-intl'

/** Stands beside sums while more may still come. */
export const CatchingUp = ({ isShown }: { isShown: boolean }) => (
  <p role="status" className="flex min-h-5 items-center justify-center gap-2 text-typo-secondary text-xs">
    {isShown && (
      <>
        <span className="size-2 animate-pulse rounded-full bg-primary" />
        <span data-testid="catching-up">
          <FormattedMessage id="connectionState.updating" />
        </span>
      </>
    )}
  </p>
)
