/*
 * Fetches a text from the console of the service and shows it as Markdown in a dialog. The path
 * and an optional reader say where the text is and how to get it out of the body, and the query
 * keeps the result under the given key. A spinner, an error line or the text is drawn, depending
 * on how far the query has come.
 */
import { useQuery } from '@tanstack/react-query'
import { useIntl } from 'react-intl'
import { getWhitebrandValues, whiteBrandId } from '../../../app/brand'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { Spinner } from '../../kit/components/Spinner'
import { Typography } from '../../kit/components/Typography'
import { MarkdownText } from './MarkdownText'

/**
 * The brand is named in a header, and cookies are left out.
 */
async function load(path: string): Promise<string> {
  const { consoleEndpoint } = getWhitebrandValues()
  const answer = await fetch(`${consoleEndpoint}/openapi/v1/whiteBrand/${path}`, {
    headers: { 'white-brand-id': String(whiteBrandId()) },
    credentials: 'omit',
  })
  // fetch resolves for a 404 or 500 too. Without this the error page would be shown as the brand's
  // text.
  if (!answer.ok) throw new Error(`The console answered ${answer.status}`)
  return answer.text()
}

/** A dialog with a text that the brand keeps in the service's console. What was read last is shown while it is fetched again. */
export function ConsoleText({
  isOpen,
  onClose,
  titleId,
  queryKey,
  path,
  read = (body) => body,
  testId,
}: {
  isOpen: boolean
  onClose: () => void
  titleId: string
  /**
   * Names the text in the shared cache, so two different texts must not use the same key.
   */
  queryKey: string
  /**
   * Appended as it is, query string included, so special characters must already be escaped.
   */
  path: string
  /** Takes the text out of the answer's body. */
  read?: (body: string) => string
  testId: string
}) {
  const intl = useIntl()
  // What read throws counts as a failed query, just like a failed request.
  const text = useQuery({ queryKey: [queryKey], queryFn: async () => read(await load(path)), staleTime: 0 })
  // The error line needs a query that has ended without data. If only the refresh fails, the text
  // read earlier stays in place.
  return (
    <ModalFrame isOpen={isOpen} onClose={onClose} width="xs" titleFormattedMessageId={titleId} testId={testId}>
      {text.isPending ? (
        <div data-testid={`${testId}-spinner`} className="flex h-24 items-center justify-center text-primary">
          <Spinner />
        </div>
      ) : text.data === undefined ? (
        <Typography variant="body2" color="error" className="py-2">
          {intl.formatMessage({ id: 'menu.errors.UNKNOWN_ERROR' })}
        </Typography>
      ) : (
        <MarkdownText text={text.data} testId={`${testId}-markdownContainer`} />
      )}
    </ModalFrame>
  )
}
