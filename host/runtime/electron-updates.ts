/*
 * Passes the host's update calls on to electron-updater and its events back to the host. configure
 * has to come before checkForUpdates, which puts the stored feed address through
 * requireSecureSource before it asks for anything. What is found, progress and errors arrive
 * through listeners set with `on`, not as results.
 */
import { app } from 'electron'
import electronUpdater from 'electron-updater'

import type { Hearing } from './electron-events'
import type { AutoUpdateClient, UpdateEvents } from './runtime'
import { requireSecureSource } from './update-source'

/** The client that replaces the application in place. */
export function createElectronUpdateClient(): AutoUpdateClient {
  const { autoUpdater } = electronUpdater
  let source = ''
  const events: Hearing<UpdateEvents> = {
    'checking-for-update': (listener) => autoUpdater.on('checking-for-update', () => listener()),
    'update-available': (listener) => autoUpdater.on('update-available', (release) => listener(release)),
    'update-not-available': (listener) => autoUpdater.on('update-not-available', () => listener()),
    'download-progress': (listener) => autoUpdater.on('download-progress', (progress) => listener(progress)),
    'update-downloaded': (listener) => autoUpdater.on('update-downloaded', (release) => listener(release)),
    error: (listener) => autoUpdater.on('error', (error) => listener(error)),
  }
  return {
    configure({ feedUrl, ...settings }) {
      source = feedUrl
      Object.assign(autoUpdater, settings)
      autoUpdater.setFeedURL({ provider: 'generic', url: feedUrl })
    },
    on: (name, listener) => events[name](listener),
    async checkForUpdates() {
      requireSecureSource(source)
      // A check that fails rejects the call. A download that starts with it goes on after the call
      // has returned, so its failure is caught separately.
      const found = await autoUpdater.checkForUpdates()
      found?.downloadPromise?.catch(() => {}) // the error event tells it
    },
    quitAndInstall(silent, startAgain) {
      // The host has stopped its services by now: it can't go on, even if the update can't be installed.
      autoUpdater.once('error', () => {
        // `relaunch` only arranges the new start for when the application exits, so `quit` has to
        // follow.
        if (startAgain) app.relaunch()
        app.quit()
      })
      autoUpdater.quitAndInstall(silent, startAgain)
    },
  }
}
