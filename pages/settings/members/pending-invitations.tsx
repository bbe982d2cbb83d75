/*
 * Lists the invitations that haven't been used, with their expiry in words and a button to cancel
 * them. PendingInvitationsList reads and cancels, while InvitationRow just displays what it is
 * given. A cancelled invitation isn't taken out of the list by hand: its query is outdated once
 * the request has settled.
 */
import { Mail } from 'lucide-react'
import { useNow } from '@/core/clock'
import { type OrgInvite, orgsApi } from '@/core/endpoints/organisation'
import { outdate } from '@/core/query/other-windows'
import { queryKeys } from '@/core/query/query-keys'
import { useCachedMutation } from '@/core/query/use-cached-mutation'
import { formatDateTime } from '@/core/time-text'
import { Button } from '@/ui/button'
import { cn } from '@/ui/cn'
import { LoadedList } from '@/ui/loaded-list'
import { SettingsCard, SettingsRow, SettingsRowIcon, SettingsSection } from '@/ui/settings-rows'
import { FailureLine } from '@/ui/states'
import { useSectionQuery } from '../use-section-query'

const DAY = 86_400_000

/** Half a day and more counts as one. */
export function inviteExpiryLabel(expiresAt: string | undefined, now: number) {
  const remaining = Date.parse(expiresAt ?? '') - now
  // Written as a negation because a date that can't be parsed gives NaN. NaN fails every
  // comparison, so it ends up as expired here, while `remaining <= 0` would let it through.
  if (!(remaining > 0)) return { label: 'Expired', isExpired: true }
  // 11 hours are 0.46 days and round to 0, "Expires today". 12 hours give "Expires in 1 day", and
  // 36 hours round up to 2 days.
  const days = Math.round(remaining / DAY)
  if (days < 1) return { label: 'Expires today', isExpired: false }
  return { label: `Expires in ${days} day${days === 1 ? '' : 's'}`, isExpired: false }
}

/** Those who were invited and haven't come yet. Only admins may know of them. */
export function PendingInvitationsList() {
  const { queryKey, ...query } = useSectionQuery({
    queryKey: queryKeys.org.invites,
    // Filtered before the result is cached. Expired invitations pass, so they stay listed and can
    // still be cancelled.
    queryFn: async () => (await orgsApi.listInvites()).filter(({ used_at }) => !used_at),
  })
  const invites = query.data ?? []
  // One mutation serves all rows. Its `variables` hold the id last passed to it, which is how the
  // busy state finds its row.
  const cancel = useCachedMutation({
    mutationFn: orgsApi.deleteInvite,
    // Also after a failure: it may have been used or cancelled meanwhile.
    onSettled: () => outdate(queryKey),
    unexplained: 'Failed to cancel invite',
  })
  // One clock for all rows: a label can turn to "Expired" without a new read.
  const now = useNow(60_000)
  return (
    <>
      <LoadedList query={query} name="pending invitations" items={invites} loading={null}>
        <div className="mt-5">
          <SettingsSection title="Pending invitations">
            <SettingsCard>
              {invites.map((invite) => (
                <InvitationRow
                  key={invite.id}
                  invite={invite}
                  now={now}
                  isBusy={cancel.isPending && cancel.variables === invite.id}
                  onCancel={() => cancel.mutate(invite.id)}
                />
              ))}
            </SettingsCard>
          </SettingsSection>
        </div>
      </LoadedList>
      <FailureLine>{cancel.failure}</FailureLine>
    </>
  )
}

interface InvitationRowProps {
  invite: OrgInvite
  now: number
  isBusy: boolean
  onCancel: () => void
}

function InvitationRow({ invite, now, isBusy, onCancel }: InvitationRowProps) {
  const { label, isExpired } = inviteExpiryLabel(invite.expires_at, now)
  const sentAt = formatDateTime(invite.created_at)
  return (
    <SettingsRow
      lead={
        <SettingsRowIcon>
          <Mail />
        </SettingsRowIcon>
      }
      label={invite.email || 'Anyone with link'}
      description={
        <>
          Sent {sentAt} · <span className={cn(isExpired && 'text-danger')}>{label}</span>
        </>
      }
    >
      <Button busy={isBusy} onClick={onCancel}>
        Cancel invite
      </Button>
    </SettingsRow>
  )
}
