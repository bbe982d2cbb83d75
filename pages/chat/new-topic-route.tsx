/*
 * Renders PageToCome under the name "New channel", with no logic besides.
 */
import { PageToCome } from '@/ui/page-to-come'

export const NewTopicRoute = () => <PageToCome name="New channel" />
