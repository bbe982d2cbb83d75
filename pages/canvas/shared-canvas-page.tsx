import { PageToCome } from '@/ui/page-to-come'

export const SharedCanvasPage = () => <PageToCome name="Shared canvas" />
