import { PageToCome } from '@/ui/page-to-come'

export const GettingStartedPage = () => <PageToCome name="Getting started" />
