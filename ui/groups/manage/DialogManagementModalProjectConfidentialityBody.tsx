import { useState } from 'react'
import { useIntl } from 'react-intl'
import { Api, type JsGroup } from '../../../api'
import { tell } from '../../../app/notices'
import { SwitchField } from '../../kit/components/fields/choices'

/** Keeps the text of a project's messages out of notifications. */
export function DialogManagementModalProjectConfidentialityBody({ group }: { group: JsGroup }) {
  const intl = useIntl()
  const [isBusy, setBusy] = useState(false)
  const change = async (isHidden: boolean) => {
    setBusy(true)
    try {
      await Api.editGroupIsNotificationTextHidden(group.id, isHidden)
    } catch (error) {
      console.error('The confidentiality was not changed', error)
      tell('common.simpleError')
    }
    setBusy(false)
  }
  return (
    <div className="px-6 pt-3 pb-6">
      <SwitchField
        labelId="modals.dialogInfo.dialogManagement.projectConfidentiality.title"
        hint={intl.formatMessage({ id: 'modals.dialogInfo.dialogManagement.bodies.projectConfidentiality.description' })}
        value={group.isNotificationTextHidden}
        onChange={(value) => void change(value)}
        disabled={isBusy}
        testId="project-confidentiality"
      />
    </div>
  )
}
