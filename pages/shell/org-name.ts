import { useAuth } from '@/core/accounts/auth-provider'

/** Under which an identity provider may tell the organisation of its user. */
const CLAIMS = ['org_name', 'orgName', 'urn:zitadel:iam:org:name']

/** What the active workspace is called. */
export function useOrgName(): string {
  const { company, user } = useAuth()
  const claims = CLAIMS.map((claim) => user?.profile[claim])
  return company?.name || claims.find((claim) => typeof claim === 'string') || 'Organization'
}
