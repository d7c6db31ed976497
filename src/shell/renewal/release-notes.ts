import { shallowRef } from 'vue'
import type { AndroidUpdateManifest } from './android-update'

/** The Android app whose release notes lie open */
export const openReleaseNotesManifest = shallowRef<AndroidUpdateManifest | null>(null)

export const ANDROID_UPDATE_TOAST_ID = 'android-update'
