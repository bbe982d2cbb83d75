/*
 * Shows a placeholder card that names the Slack connection step.
 */
import { PageToCome } from '@/ui/page-to-come'

export const SlackCallback = () => <PageToCome name="Connecting Slack" />
