import { PageToCome } from '@/ui/page-to-come'

export const CanvasesPage = () => <PageToCome name="Canvases" />
