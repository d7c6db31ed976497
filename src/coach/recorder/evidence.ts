/*
 * Collects the evidence for one recording and saves it as a zip archive. exportAiEvidence takes a
 * picture of the conversation, then fetches the ratings and the files stored by the services, and
 * finally builds the page's own files from the recorded events. The helpers that read from the
 * screen or the network turn failures into warnings instead of throwing, so an archive is still
 * made when some parts are missing. The warnings end up in its metadata.
 */
import { strToU8, zipSync } from 'fflate'
import { capture } from '@/capture/element'
import { aiEvidenceZipName } from '@/capture/file-names'
import { saveFile } from '@/capture/hand-over'
import { chatApi, type MessageFeedback } from '@/lib/api/coach'
import { isRecord, listOrEmpty, recordsIn } from '@/lib/checks'
import { API_BASE_URL } from '@/lib/host/api-base'
import { dataOf } from '@/lib/requests/envelope'
import { captureFinalResponse, appendFeedbackSection, renderFinalResponseMarkdown } from './final-response'
import { scenarioOf, toJsonLines, type HarnessRecord } from './record'

/**
 * An archive that shows how the coach's answers came about: what the page received, what it shows, and what the service
 * has stored
 */

const messageOf = (failure: unknown) => (failure instanceof Error ? failure.message : String(failure))

// ---- The screen ----

const PICTURE = 'screenshots/06-final-feedback-001.png'

/**
 * Resolves with either a picture or a warning. Without a picture, the export also leaves its name
 * out of the list of screenshots.
 */
async function captureChatWindowScreenshot(): Promise<{ picture?: Blob; warning?: string }> {
  // All messages that are drawn, not only those in view
  const pane = document.querySelector<HTMLElement>('#chat-window > *')
  if (!pane) return { warning: 'chat-window-not-found' }
  try {
    return {
      picture: await capture(pane, { backgroundColor: getComputedStyle(document.body).backgroundColor }),
    }
  } catch (failure) {
    // An empty pane is told apart by the error's message, so this text must stay the same as the
    // one that capture throws.
    const isEmpty = messageOf(failure) === 'card-empty'
    return {
      warning: isEmpty
        ? 'browser-dom-screenshot-empty'
        : `browser-dom-screenshot-failed:${messageOf(failure)}`,
    }
  }
}

// ---- What the service has stored ----

interface Artifacts {
  serviceName: string
  /**
   * True once the answer was read, even if the service reports missing files.
   */
  ok: boolean
  files: readonly { name: string; content: string }[]
  missingFiles: readonly string[]
  /**
   * The service's own remarks. They appear under its entry in artifactFetches, not in the
   * metadata's main list of warnings.
   */
  warnings: readonly string[]
  /** Why the files couldn't be read; otherwise empty */
  failure: string[]
}

/**
 * The parts that every failed fetch has in common; failed adds the name and the reason.
 */
const NONE = { ok: false, files: [], missingFiles: [], warnings: [] }
const textsIn = (value: unknown) => listOrEmpty(value).map(String)

/** The service names the files, and no name may lead out of the archive's folder. */
const isPlainPath = (name: string) => name !== '' && name.split(/[\\/]/).every((part) => /[^.]/.test(part))

/**
 * Doesn't reject: a missing address, a bad status, a broken connection and invalid JSON all become
 * an entry in failure. A 404 from the backend, for example, gives backend-artifact-fetch-404.
 */
async function fetchServiceArtifacts(
  serviceName: string,
  baseUrl: string,
  traceId: string,
): Promise<Artifacts> {
  const failed = (reason: string) => ({ ...NONE, serviceName, failure: [`${serviceName}-${reason}`] })
  if (!baseUrl) return failed('artifact-base-url-missing')
  try {
    // One slash at the end of the base URL is dropped, since the path brings its own. The id is
    // encoded because it may contain a colon.
    const address = `${baseUrl.replace(/\/$/, '')}/internal/ai-harness/runs/${encodeURIComponent(traceId)}/artifacts`
    const answer = await fetch(address)
    if (!answer.ok) return failed(`artifact-fetch-${answer.status}`)
    const body: unknown = await answer.json()
    // The manifest may be wrapped in data or be the body itself.
    const manifest = isRecord(body) && isRecord(body.data) ? body.data : body
    const { files, missingFiles, warnings } = isRecord(manifest) ? manifest : {}
    return {
      serviceName,
      ok: true,
      files: recordsIn(files)
        .map(({ name, content }) => ({ name: String(name ?? ''), content: String(content ?? '') }))
        .filter(({ name }) => isPlainPath(name)),
      missingFiles: textsIn(missingFiles),
      warnings: textsIn(warnings),
      failure: [],
    }
  } catch (failure) {
    return failed(`artifact-fetch-failed:${messageOf(failure)}`)
  }
}

/**
 * Promise.all is enough here because neither fetch rejects, so one failing service can't hide the
 * files of the other.
 */
const fetchTraceArtifacts = (traceId: string) =>
  Promise.all([
    fetchServiceArtifacts('backend', API_BASE_URL, traceId),
    fetchServiceArtifacts('agent', '', traceId),
  ])

async function feedbackOf(chatId: number | null): Promise<{ feedback: MessageFeedback[]; warning?: string }> {
  // Without a conversation there is nothing to ask for, and this doesn't count as a failure:
  // fetchFailed stays false.
  if (chatId === null) return { feedback: [] }
  try {
    return { feedback: await dataOf(chatApi.getConversationFeedback(chatId)) }
  } catch (failure) {
    return { feedback: [], warning: `feedback-fetch-failed:${messageOf(failure)}` }
  }
}

// ---- The archive ----

const jsonFile = (value: unknown) => `${JSON.stringify(value, null, 2)}\n`

export async function exportAiEvidence(record: HarnessRecord, chat: { id: number; title: string } | null) {
  const { traceId } = record
  const { picture, warning: pictureWarning } = await captureChatWindowScreenshot()
  const { feedback, warning: feedbackWarning } = await feedbackOf(chat?.id ?? null)
  const artifacts = await fetchTraceArtifacts(traceId)
  // The list of events is live, so it includes those that arrived during the fetches above.
  // Nothing is awaited from here until the texts are built, so final-response.json and
  // frontend-events.jsonl cover the same events.
  const final = captureFinalResponse(traceId, record.events, picture ? [PICTURE] : [], feedback)

  // Never empty, because the first entry is added to each export.
  const warnings = [
    'manual-browser-screenshot-is-dom-best-effort-not-playwright',
    ...[feedbackWarning, pictureWarning].filter(Boolean),
    ...artifacts.flatMap(({ serviceName, failure, missingFiles }) => [
      ...failure,
      ...missingFiles.map((name) => `${serviceName}-missing:${name}`),
    ]),
    ...(final.chatWindowText || final.assistantSseText ? [] : ['final-response-empty']),
  ]
  const metadata = {
    schemaVersion: 'klvr.ai-harness.capture-metadata.v1',
    captureMode: 'manual-frontend-recorder',
    traceId,
    exportedAt: new Date().toISOString(),
    captureState: 'recording',
    screenshotMode: 'browser_dom_best_effort',
    warnings,
    feedback: {
      collectionEnabled: true,
      fetchFailed: feedbackWarning !== undefined,
      recordCount: feedback.length,
    },
    artifactFetches: artifacts.map((one) => ({
      serviceName: one.serviceName,
      ok: one.ok,
      missingFiles: one.missingFiles,
      warnings: [...one.warnings, ...one.failure],
    })),
  }
  const texts = {
    'scenario.json': jsonFile(scenarioOf(record)),
    'capture-metadata.json': jsonFile(metadata),
    'frontend-events.jsonl': toJsonLines(record.events),
    'final-response.json': jsonFile(final),
    'final-response.md': appendFeedbackSection(renderFinalResponseMarkdown(final), feedback),
    'feedback.json': jsonFile(feedback),
  }
  const served = artifacts.flatMap(({ files }) => files.map(({ name, content }) => [name, content] as const))
  // Order matters: of two entries with the same name, Object.fromEntries keeps the later one, so a
  // service's file takes precedence over one made here.
  const files = [
    ...Object.entries(texts).map(([name, text]) => [name, strToU8(text)] as const),
    ...(picture ? [[PICTURE, new Uint8Array(await picture.arrayBuffer())] as const] : []),
    ...served.map(([name, text]) => [name, strToU8(text)] as const),
  ]
  // Everything lies in a folder named after the trace id. Level 0 stores the files without
  // compressing them.
  const archive = zipSync(Object.fromEntries(files.map(([name, bytes]) => [`${traceId}/${name}`, bytes])), {
    level: 0,
  })
  // The caller needs this result to decide whether to report success.
  return saveFile(
    new Blob([archive as BlobPart], { type: 'application/zip' }),
    aiEvidenceZipName({ traceId, conversationId: chat?.id, conversationTitle: chat?.title }),
  )
}
