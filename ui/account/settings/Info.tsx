/*
 * Shows the own phone number, the text about the person and the username, then what readAdminData
 * finds in the user's ext. Both parts are drawn as rows of a description list. The first part
 * keeps its three rows even when values are missing; the second is left out when there are no
 * entries.
 */
import type { ReactNode } from 'react'
import { useIntl } from 'react-intl'
import type { JsUser } from '../../../api'
import { localizeDigits } from '../../../app/texts'
import { MessageText } from '../../conversation/text/MessageText'
import { readAdminData } from './admin-data'
import { Section } from './Section'

/**
 * The label comes first in the markup, as a description list wants it, and order-last puts it
 * below the value. An undefined or empty value shows a dash, so callers may pass the result of &&
 * as it is.
 */
const Row = ({ label, children, isLatin }: { label: string; children?: ReactNode; isLatin?: boolean }) => (
  <div className="flex min-h-12 flex-col justify-center py-1">
    <dt className="order-last text-typo-secondary text-xs leading-5">{label}</dt>
    <dd className="select-text whitespace-pre-line break-words text-sm text-typo-primary leading-6">
      {/* The value reads in its own direction and stands at the start of the line in the page's. */}
      <span dir={isLatin ? 'ltr' : 'auto'}>{children || '–'}</span>
    </dd>
  </div>
)

/** How others reach the person, and what the organisation keeps about them. */
export function Info({ user }: { user: JsUser }) {
  const intl = useIntl()
  const text = (name: string) => intl.formatMessage({ id: `modals.settings.info.${name}` })
  // The first number counts, others aren't shown. Without any this is undefined and the row shows
  // its dash.
  const phone = user.phones[0]?.number
  const adminData = readAdminData(user.ext)
  return (
    <>
      <Section titleId="modals.settings.info.subheaderTitle">
        <dl>
          <Row label={text('phone')} isLatin>
            {phone && localizeDigits(`+${phone}`)}
          </Row>
          <Row label={text('bio')}>{user.about && <MessageText text={user.about} className="w-fit max-w-full" />}</Row>
          <Row label={text('username')} isLatin>
            {user.nick && `@${user.nick}`}
          </Row>
        </dl>
      </Section>
      {adminData.length > 0 && (
        <Section>
          <dl>
            {adminData.map(({ key, value }, index) => (
              <Row key={`${index} ${key}`} label={key}>
                {value}
              </Row>
            ))}
          </dl>
        </Section>
      )}
    </>
  )
}
