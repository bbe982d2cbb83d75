/*
 * Shows the shared placeholder page under the name "Direct message".
 */
import { PageToCome } from '@/ui/page-to-come'

export const DmChat = () => <PageToCome name="Direct message" />
