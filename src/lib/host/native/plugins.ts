import { App } from '@capacitor/app'
import { Capacitor, CapacitorHttp, registerPlugin, type PluginListenerHandle } from '@capacitor/core'

/**
 * The native app's plug-ins. The interfaces list only what the client uses. Call `nativePlugins()` for the plug-ins, so
 * that browsers never load this module.
 */

export interface PickedFile {
  name: string
  mimeType: string
  modifiedAt?: number
  /** The content comes as a `blob`, as the `path` of a file on the phone, or in `data` as base64. */
  blob?: Blob
  path?: string
  data?: string
}

type DisplayPermission = { display: 'granted' | 'denied' | 'prompt' | 'prompt-with-rationale' }

export interface LocalNotification {
  id: number
  title: string
  body: string
  channelId?: string
  extra?: unknown
}

interface BrowserPlugin {
  open(options: { url: string; toolbarColor?: string }): Promise<void>
  close(): Promise<void>
}

interface ClipboardPlugin {
  write(options: { string: string }): Promise<void>
  read(): Promise<{ type: string; value: string }>
}

interface StatusBarPlugin {
  setOverlaysWebView(options: { overlay: boolean }): Promise<void>
  setStyle(options: { style: 'DEFAULT' | 'DARK' | 'LIGHT' }): Promise<void>
}

interface KeyboardPlugin {
  addListener(
    event: 'keyboardWillShow',
    listener: (info: { keyboardHeight: number }) => void,
  ): Promise<PluginListenerHandle>
  addListener(event: 'keyboardWillHide', listener: () => void): Promise<PluginListenerHandle>
}

interface FilePickerPlugin {
  /** A limit of 0 lets the runner choose any number. */
  pickImages(options: { limit: number }): Promise<{ files: PickedFile[] }>
  pickFiles(options: { types: string[]; limit: number }): Promise<{ files: PickedFile[] }>
}

/** The phone's keychain or keystore. */
interface SecureStoragePlugin {
  get(options: { key: string }): Promise<{ value: string | null }>
  set(options: { key: string; value: string }): Promise<void>
  remove(options: { key: string }): Promise<void>
}

interface LocalNotificationsPlugin {
  checkPermissions(): Promise<DisplayPermission>
  requestPermissions(): Promise<DisplayPermission>
  schedule(options: { notifications: LocalNotification[] }): Promise<unknown>
  createChannel(channel: {
    id: string
    name: string
    description?: string
    importance?: number
    visibility?: number
  }): Promise<void>
  addListener(
    event: 'localNotificationActionPerformed',
    listener: (tap: { notification: LocalNotification }) => void,
  ): Promise<PluginListenerHandle>
}

/** The details of a workout and the daily values are sent to the service unchanged. */
interface AppleHealthPlugin {
  isAvailable(): Promise<{ available: boolean }>
  requestAuthorization(): Promise<void>
  queryWorkouts(range: HealthRange): Promise<{ workouts: HealthWorkout[] }>
  queryWorkoutDetail(options: { uuid: string }): Promise<{ workout?: Record<string, unknown> | null }>
  queryDailyHealth(range: HealthRange): Promise<Record<string, unknown>>
}
export interface HealthRange {
  startTimeMillis: number
  endTimeMillis: number
}
export interface HealthWorkout {
  uuid: string
  startTimeMillis: number
  source?: { bundleId?: string } | null
}

interface CacheFile {
  path: string
  directory: 'CACHE'
}
interface FilesystemPlugin {
  /** `data` is in base64. Returns the file's address, for the share sheet. */
  writeFile(options: CacheFile & { data: string; recursive: true }): Promise<{ uri: string }>
  appendFile(options: CacheFile & { data: string }): Promise<void>
  rmdir(options: CacheFile & { recursive: true }): Promise<void>
}

interface SharePlugin {
  share(options: { title?: string; text?: string; url?: string; files?: string[] }): Promise<unknown>
}

interface PhotoAlbumPlugin {
  getAlbumsPath(): Promise<{ path: string }>
  createAlbum(options: { name: string }): Promise<void>
  /** `path` is a data URL. */
  savePhoto(options: { path: string; albumIdentifier?: string; fileName?: string }): Promise<unknown>
}

export interface StoredBundle {
  id: string
  version: string
  status: string
}

/** Replaces the web bundle that the native app runs. */
interface LiveUpdatePlugin {
  notifyReady(): Promise<unknown>
  list(): Promise<{ bundles: StoredBundle[] }>
  download(options: { url: string; version: string; checksum: string }): Promise<StoredBundle>
  set(options: { id: string }): Promise<void>
  delete(options: { id: string }): Promise<void>
}

export { App, Capacitor, CapacitorHttp }
export const Browser = registerPlugin<BrowserPlugin>('Browser')
export const Clipboard = registerPlugin<ClipboardPlugin>('Clipboard')
export const StatusBar = registerPlugin<StatusBarPlugin>('StatusBar')
export const Keyboard = registerPlugin<KeyboardPlugin>('Keyboard')
export const FilePicker = registerPlugin<FilePickerPlugin>('FilePicker')
export const SecureStorage = registerPlugin<SecureStoragePlugin>('SecureStorage')
export const LocalNotifications = registerPlugin<LocalNotificationsPlugin>('LocalNotifications')
export const AppleHealth = registerPlugin<AppleHealthPlugin>('AppleHealth')
export const Filesystem = registerPlugin<FilesystemPlugin>('Filesystem')
export const Share = registerPlugin<SharePlugin>('Share')
export const PhotoAlbum = registerPlugin<PhotoAlbumPlugin>('PhotoAlbum')
export const LiveUpdate = registerPlugin<LiveUpdatePlugin>('LiveUpdate')
