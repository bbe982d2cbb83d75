/*
 * Draws a placeholder page named 'Approvals' and loads nothing itself.
 */
import { PageToCome } from '@/ui/page-to-come'

export const Approvals = () => <PageToCome name="Approvals" />
