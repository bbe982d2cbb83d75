/*
 * Shows a placeholder card that names the Slack account step.
 */
import { PageToCome } from '@/ui/page-to-come'

export const SlackLink = () => <PageToCome name="Link your Slack account" />
