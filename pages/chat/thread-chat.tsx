/*
 * Draws the shared PageToCome component under the name Conversation, without state or props.
 */
import { PageToCome } from '@/ui/page-to-come'

export const ThreadChat = () => <PageToCome name="Conversation" />
