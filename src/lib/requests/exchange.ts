/**
 * Sends one request and reads its whole answer. It knows neither the session nor the page, and returns plain data, so
 * that a worker can read the answer too.
 */

export interface ExchangeRequest {
  url: string
  method: string
  headers: Record<string, string>
  credentials: RequestCredentials
  body?: string | FormData
  /** Sent even if the page closes */
  keepalive?: boolean
  /** Until the answer begins; a long one then has another minute, because the line may be slow. */
  timeoutMs: number
  /** With `file`, HTML can't be the service's answer; with `file-or-page`, it may be the file. */
  expects: 'json' | 'file' | 'file-or-page'
}

export interface ExchangeAnswer {
  status: number
  /** Undefined when there was none, or none that can be read */
  body: unknown
  requestId: string | null
  backendRelease: string | null
}

export interface ExchangeFailure {
  /** `foreign`: an answer came, but not the service's. */
  reason: 'network' | 'timeout' | 'canceled' | 'foreign'
}

const REST_MS = 60_000

export async function exchange(
  { timeoutMs, expects, url, ...request }: ExchangeRequest,
  signal: AbortSignal,
  read = readAnswer,
): Promise<ExchangeAnswer | ExchangeFailure> {
  const ending = new AbortController()
  const end = () => ending.abort()
  let isLate = false
  const endAfter = (ms: number) =>
    setTimeout(() => {
      isLate = true
      end()
    }, ms)
  let clock = endAfter(timeoutMs)
  signal.addEventListener('abort', end)
  if (signal.aborted) end()
  try {
    const response = await fetch(url, { ...request, signal: ending.signal })
    clearTimeout(clock)
    clock = endAfter(timeoutMs + REST_MS)
    return await read(response, expects)
  } catch {
    return { reason: signal.aborted ? 'canceled' : isLate ? 'timeout' : 'network' }
  } finally {
    clearTimeout(clock)
    signal.removeEventListener('abort', end)
  }
}

export async function readAnswer(
  response: Response,
  expects: ExchangeRequest['expects'],
): Promise<ExchangeAnswer | ExchangeFailure> {
  const { status, ok, headers } = response
  const body = ok && expects !== 'json' ? await readFile(response, expects) : readJson(await response.text())
  if (ok && body === FOREIGN) return { reason: 'foreign' }
  return {
    status,
    body: body === FOREIGN ? undefined : body,
    requestId: headers.get('X-Request-Id'),
    backendRelease: headers.get('X-KLVR-Release'),
  }
}

/** The body of an answer that isn't the service's, such as a web page in place of JSON or a file */
const FOREIGN = Symbol('foreign')

function readJson(text: string): unknown {
  if (!text) return undefined
  try {
    return JSON.parse(text)
  } catch {
    return FOREIGN
  }
}

async function readFile(response: Response, expects: ExchangeRequest['expects']): Promise<unknown> {
  const type = response.headers.get('Content-Type') ?? ''
  // A refusal in place of a file is JSON like any other.
  if (/json/i.test(type)) return readJson(await response.text())
  const file = await response.blob()
  if (expects === 'file' && /html/i.test(type)) return FOREIGN
  return file.size ? file : undefined
}
