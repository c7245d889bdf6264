/*
 * Shows a group's invitation link, to be copied or, by those who may edit its admins, revoked. The
 * query cache holds the link under the group's id. The query puts it there, and a revocation
 * writes the new link to the same place, so the modal shows it without loading again. A refusal
 * for want of permission hides the description and offers no retry, while other failures can be
 * tried again.
 */
import { useQuery } from '@tanstack/react-query'
import { useIntl } from 'react-intl'
import { Api, type JsError } from '../../../api'
import { mustBeOnline } from '../../../app/account/online'
import { copyText } from '../../../app/clipboard'
import { ask } from '../../../app/modals'
import { tell } from '../../../app/notices'
import { useGroup } from '../../../app/peers/live'
import { useSaving } from '../../elements/use-saving'
import { Button } from '../../kit/components/Button'
import { Failure } from '../../kit/components/Failure'
import { ModalFrame } from '../../kit/components/ModalFrame'
import { Skeleton } from '../../kit/components/Skeleton'
import { Typography } from '../../kit/components/Typography'
import { CopyIcon } from '../../kit/icons'
import { queryClient } from '../../kit/query'
import type { DialogProps } from '../../main/modals/dialog'
import { useRight } from '../right'

/** The link that lets everybody who opens it into the group. */
export default function InviteUserByLinkModal({ isOpen, onClose, gid }: DialogProps<'inviteUserByLink'>) {
  const intl = useIntl()
  const text = (id: string) => intl.formatMessage({ id })
  const group = useGroup(gid)
  // A group that isn't there counts like one without membership, since Boolean(undefined) is
  // false.
  useRight(Boolean(group?.isMember), onClose)
  // The callback is empty because a new link reaches the screen through the query cache.
  const { isBusy: isRevoking, save } = useSaving(() => {}, 'common.simpleError')
  // The query and revoke share this key; if they differed, the modal would go on showing the old
  // link after a revocation.
  const queryKey = ['inviteUrl', gid]
  // With a staleTime of 0 a cached link counts as outdated at once: opening the modal again asks
  // the service anew, and the cached link shows until the answer comes.
  const { data: url, error, refetch } = useQuery<string, Partial<JsError>>({ queryKey, queryFn: () => Api.getInviteUrl(gid), staleTime: 0 })
  const isRefused = error?.tag === 'NO_PERMISSION'

  // The url is there whenever this runs, as the copy button stays disabled without one. The notice
  // comes only after copyText has answered with something truthy.
  const copy = async () => (await copyText(url!)) && tell('invite.byLink.isLinkCopied')
  const revoke = async () => {
    if (!(await ask('invite.byLink.confirmRevoke', { answerId: 'invite.byLink.revoke' }))) return
    // The online check and the call both run inside the function given to save, so whatever either
    // throws rejects the promise that save waits for.
    await save(async () => {
      mustBeOnline()
      // The argument is awaited before setQueryData is called, so a failed revocation leaves the
      // old link in the cache.
      queryClient.setQueryData(queryKey, await Api.revokeInviteUrl(gid))
    })
  }
  return (
    <ModalFrame
      isOpen={isOpen}
      onClose={onClose}
      width="xs"
      fullScreenBelow="never"
      titleFormattedMessageId="invite.byLink.title"
      testId="invite-by-link-modal"
      foot={
        <>
          {group?.canEditAdmins && (
            <Button color="error" isBusy={isRevoking} disabled={!url} onPress={() => void revoke()} data-testid="invite-link-revoke">
              {text('invite.byLink.revoke')}
            </Button>
          )}
          <Button
            variant="contained"
            disabled={!url}
            startIcon={<CopyIcon className="w-5" />}
            onPress={() => void copy()}
            data-testid="invite-link-copy"
          >
            {text('invite.byLink.copy')}
          </Button>
        </>
      }
    >
      {!isRefused && (
        <Typography variant="body2" color="textSecondary" className="leading-6">
          {intl.formatMessage(
            { id: 'invite.byLink.description' },
            { groupName: group?.name ?? '', b: (name) => <bdi className="font-medium text-typo-primary">{name}</bdi> },
          )}
        </Typography>
      )}
      {error ? (
        <div className="flex items-center gap-2 pt-4">
          <Failure error={error} {...(isRefused && { textId: 'invite.errors.onlyAdmins' })} />
          {!isRefused && (
            <Button size="small" onPress={() => void refetch()}>
              {text('button.retry')}
            </Button>
          )}
        </div>
      ) : (
        <div
          dir="ltr"
          className="mt-4 select-all break-all rounded-lg bg-background-backgroundLight px-4 py-3 text-primary text-sm"
          data-testid="invite-link"
        >
          {url ?? <Skeleton className="h-5 w-4/5" />}
        </div>
      )}
    </ModalFrame>
  )
}
