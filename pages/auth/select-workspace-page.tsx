import { useNavigate } from 'react-router'
import { useAuth } from '@/core/accounts/auth-provider'
import { PageMeta, withTitleSuffix } from '@/core/page-meta'
import { ROUTES } from '@/core/paths'
import { Button } from '@/ui/button'

/** Lists the account's workspaces; a click opens one. */
export function SelectWorkspacePage() {
  const { workspaces, switchWorkspace } = useAuth()
  const navigate = useNavigate()
  const open = (workspaceId: string) => {
    switchWorkspace(workspaceId)
    void navigate(ROUTES.DASHBOARD, { replace: true })
  }
  return (
    <section className="m-auto flex w-full max-w-88 flex-col gap-2 p-6">
      <PageMeta title={withTitleSuffix('Select workspace')} noindex />
      <h1 className="mb-2 text-xl font-semibold">Select workspace</h1>
      {workspaces.length === 0 && <p>This account belongs to no workspace yet.</p>}
      {workspaces.map(({ company_id, company, deactivated }) => (
        <Button key={company_id} size="lg" disabled={deactivated} onClick={() => open(company_id)}>
          {company.name}
        </Button>
      ))}
    </section>
  )
}
