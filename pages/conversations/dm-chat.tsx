/*
 * Shows the direct message named in the address, or a notice where the user has no company.
 */
import { useParams } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { NoOrganization } from '@/chat/conversation/conversation-notices'
import { DmPage } from './dms/dm-page'

export function DmChat() {
  const { dmId = '' } = useParams()
  const { company } = useAuth()
  return company ? <DmPage dmId={dmId} /> : <NoOrganization purpose="direct messages" />
}
