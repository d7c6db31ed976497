import { shallowRef } from 'vue'
import type { AndroidUpdateManifest } from './android-update'

/** The manifest whose release notes are shown in the dialog; null while it is closed */
export const openReleaseNotesManifest = shallowRef<AndroidUpdateManifest | null>(null)

export const ANDROID_UPDATE_TOAST_ID = 'android-update'
