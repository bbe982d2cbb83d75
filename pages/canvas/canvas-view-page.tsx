import { PageToCome } from '@/ui/page-to-come'

export const CanvasViewPage = () => <PageToCome name="Canvas" />
