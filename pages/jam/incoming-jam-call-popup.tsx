import type { JamAnchorType } from '@host/bridge'
import { PageToCome } from '@/ui/page-to-come'

export const IncomingJamCallPopup = ({ anchorType }: { anchorType: JamAnchorType }) => (
  <PageToCome name={anchorType === 'dm' ? 'Incoming direct call' : 'Incoming channel call'} />
)
