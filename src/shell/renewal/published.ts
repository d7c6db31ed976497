import { nativePlugins } from '@/lib/host/native'

const PATIENCE_MS = 20_000

/** Reads a small file of the product's site as it is at this moment; null when there is none. Only inside the shell. */
export async function readPublished(url: string): Promise<unknown> {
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

/** A whole number that a count or a version can be */
export const isWhole = (value: unknown, least: number): value is number =>
  Number.isSafeInteger(value) && (value as number) >= least
