import { sectTermName, sectTermWithPlain } from './vocabulary'

/** With an invite code, anybody can join the team. The codes have no 0, 1, I or O, which are easily confused. */

const SIGNS = '[2-9A-HJ-NP-Z]'
const CODE = new RegExp(`^${SIGNS}{8}$`)
const IN_TEXT = new RegExp(`(?:^|[^0-9A-Z])(${SIGNS}{4})[-\\s]?(${SIGNS}{4})(?![0-9A-Z])`)

export const normalizeInviteCode = (text: string) => text.replaceAll(/[^a-z\d]/gi, '').toUpperCase()

export const isInviteCode = (text: string) => CODE.test(normalizeInviteCode(text))

/** ABCD-EFGH; text that isn't a code stays as it is. */
export const formatInviteCode = (text: string) =>
  isInviteCode(text) ? normalizeInviteCode(text).replace(/^.{4}/, '$&-') : text

const codeWithin = (text: string | undefined) => {
  const found = IN_TEXT.exec((text ?? '').toUpperCase())
  return found ? found[1]! + found[2]! : ''
}

/** The code in whatever was typed or pasted: a link, a whole message or the code itself; empty without one */
export function parseInviteCode(text: string): string {
  const inLink = /[?&]code=([a-z\d-]+)/i.exec(text)?.[1] ?? ''
  if (isInviteCode(inLink)) return normalizeInviteCode(inLink)
  const named = codeWithin(/邀请码[\s:：]*([a-z\d][a-z\d\s-]{6,9})/i.exec(text)?.[1])
  if (named) return named
  return isInviteCode(text) ? normalizeInviteCode(text) : codeWithin(text)
}

/** Explains the themed words, because the recipients may not know them. */
export function buildTeamInviteMessage({
  teamName,
  code,
  link,
  plainNames = true,
}: {
  teamName: string
  code: string
  link: string
  plainNames?: boolean
}): string {
  const page = `「${sectTermName('jianghu', plainNames)}」页${plainNames ? '' : `（${sectTermName('jianghu', true)}）`}`
  return [
    `邀请你加入 Strivon ${sectTermWithPlain('sect', plainNames)}「${teamName}」。`,
    `点开链接加入：${link}`,
    `或在 Strivon 的${page}点「用邀请码加入」，输入邀请码：${formatInviteCode(code)}`,
  ].join('\n')
}
