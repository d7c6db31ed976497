import { nativePlugins } from './app'
import { isInMiniProgram, isNativeApp } from './platform'

export async function copyText(text: string) {
  if (isNativeApp()) {
    const { Clipboard } = await nativePlugins()
    return Clipboard.write({ string: text })
  }
  try {
    await navigator.clipboard.writeText(text)
  } catch {
    copyThroughField(text)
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

/** `available` tells an unreadable clipboard from an empty one. */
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
