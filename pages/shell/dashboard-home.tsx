/*
 * Fills the home page with the shared placeholder, named Home.
 */
import { PageToCome } from '@/ui/page-to-come'

export const DashboardHome = () => <PageToCome name="Home" />
