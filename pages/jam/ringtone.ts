/** The sound of an incoming call: one for the page, whoever asks for it. */
import { desktopBridge } from '@/core/desktop/bridge'

const SOUND = '/sounds/ringtone.mp3'
const VOLUME = 0.7
const GESTURES = ['pointerdown', 'keydown'] as const

let player: HTMLAudioElement | null = null

const ignoreFailure = () => {
  // A call that makes no sound still shows.
}

/** A page that nobody has touched yet may only play without sound. */
async function playMutedAtFirst(sound: HTMLAudioElement): Promise<void> {
  const unmute = () => {
    sound.muted = false
    for (const gesture of GESTURES) removeEventListener(gesture, unmute)
  }
  try {
    await sound.play()
  } catch {
    sound.muted = true
    for (const gesture of GESTURES) addEventListener(gesture, unmute)
    if (player === sound) await sound.play()
  }
}

export function startRinging(): void {
  if (player) return
  player = new Audio(SOUND)
  player.loop = true
  player.preload = 'auto'
  player.volume = VOLUME
  playMutedAtFirst(player).catch(ignoreFailure)
  desktopBridge()?.playSystemSound?.().catch(ignoreFailure)
}

export function stopRinging(): void {
  const sound = player
  player = null
  sound?.pause()
  if (sound) sound.currentTime = 0
  desktopBridge()?.stopSystemSound?.().catch(ignoreFailure)
}
