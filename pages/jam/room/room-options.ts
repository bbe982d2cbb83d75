/*
 * Sets every call to one 360p VP8 camera stream at 24 frames a second, with no simulcast layers
 * and no backup codec.
 */
import { type RoomOptions, VideoPresets } from 'livekit-client'

const FRAMES_PER_SECOND = 24

/** The same for every call. */
export const jamRoomOptions: RoomOptions = {
  adaptiveStream: false,
  dynacast: false,
  publishDefaults: { videoCodec: 'vp8', backupCodec: false, simulcast: false, dtx: false, red: false },
  videoCaptureDefaults: {
    resolution: { ...VideoPresets.h360.resolution, frameRate: FRAMES_PER_SECOND },
  },
}
