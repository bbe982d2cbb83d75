import { PageToCome } from '@/ui/page-to-come'

export const CanvasPage = () => <PageToCome name="Canvas" />
