import { nativePlugins } from '@/lib/host/native'

const PATIENCE_MS = 20_000

/** Reads the current version of a JSON file on our site; null after an error status. Only works in the native app. */
export async function readPublishedFile(url: string): Promise<unknown> {
  const { CapacitorHttp } = await nativePlugins()
  const { status, data } = await CapacitorHttp.get({
    url,
    responseType: 'json',
    headers: { Accept: 'application/json', 'Cache-Control': 'no-cache' },
    connectTimeout: PATIENCE_MS,
    readTimeout: PATIENCE_MS,
  })
  if (status < 200 || status > 299) return null
  return typeof data === 'string' ? JSON.parse(data) : data
}

export const isWholeNumberAtLeast = (value: unknown, least: number): value is number =>
  Number.isSafeInteger(value) && (value as number) >= least
