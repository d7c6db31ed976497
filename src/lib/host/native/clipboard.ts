import { nativePlugins } from './app'
import { isInMiniProgram, isNativeApp } from './platform'

/**
 * Call it directly in the click handler, even if the text is still loading: Safari refuses to copy later. If there is
 * no text after all, `coming` resolves to null, and the answer is false.
 */
export async function copyText(coming: string | Promise<string | null>): Promise<boolean> {
  if (typeof coming !== 'string' && !isNativeApp() && (await promiseText(coming))) return true
  const text = await coming
  if (text === null) return false
  if (isNativeApp()) {
    const { Clipboard } = await nativePlugins()
    await Clipboard.write({ string: text })
    return true
  }
  try {
    await navigator.clipboard.writeText(text)
  } catch {
    copyThroughField(text)
  }
  return true
}

/** Returns false if nothing was copied, as in older browsers, which don't accept promises. */
async function promiseText(coming: Promise<string | null>): Promise<boolean> {
  const content = async () => {
    const text = await coming
    if (text === null) throw new Error('nothing-to-copy')
    return new Blob([text], { type: 'text/plain' })
  }
  try {
    await navigator.clipboard.write([new ClipboardItem({ 'text/plain': content() })])
    return true
  } catch {
    return false
  }
}

/** For pages without a clipboard: an insecure address, an older web view, a refused permission. */
function copyThroughField(text: string) {
  const field = document.createElement('textarea')
  field.value = text
  field.readOnly = true
  Object.assign(field.style, { position: 'fixed', top: '0', opacity: '0' })
  // An open dialog takes the focus back from anything outside it.
  const place = document.activeElement?.closest('[role="dialog"]') ?? document.body
  place.append(field)
  field.select()
  const copied = document.execCommand('copy')
  field.remove()
  if (!copied) throw new Error('copy-failed')
}

/** `available` is false if the clipboard can't be read. */
export async function readClipboardText(): Promise<{ available: boolean; text: string | null }> {
  try {
    if (isNativeApp()) {
      const { type, value } = await (await nativePlugins()).Clipboard.read()
      return { available: true, text: type.startsWith('text') || type === 'url' ? value : null }
    }
    if (!isInMiniProgram()) return { available: true, text: await navigator.clipboard.readText() }
  } catch {
    // Refused or missing.
  }
  return { available: false, text: null }
}
