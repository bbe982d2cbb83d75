import type { JamAnchorType } from '@host/bridge'
import { PageToCome } from '@/ui/page-to-come'

export const JamPopupPage = ({ anchorType }: { anchorType: JamAnchorType }) => (
  <PageToCome name={anchorType === 'dm' ? 'Direct call' : 'Channel call'} />
)
