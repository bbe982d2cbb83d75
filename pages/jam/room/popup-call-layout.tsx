import { JamControlBar } from './control-bar'
import { JamErrorBar } from './error-bar'
import type { CallActions } from './jam-room'
import { JamStage } from './stage'

/** The call in a browser's pop-up window. */
export const JamPopupCallLayout = ({ error, ...actions }: CallActions & { error?: string | undefined }) => (
  <>
    <JamStage />
    {error && <JamErrorBar error={error} />}
    <JamControlBar {...actions} />
  </>
)
