/*
 * Builds an xlsx file from strings of XML, zipped into one Blob. `workbook` writes the parts that
 * list the sheets, `styles` the shared looks and `sheetText` the rows of one sheet. The parts
 * refer to each other by number: cells to styles, styles to fonts, fills and formats, sheets to
 * relationships. These numbers come from positions in lists, so a change of order in one place
 * must be followed in the others.
 */
import { strToU8, zipSync } from 'fflate'
import { escapeHtml, validXmlText } from '@/capture/html'

/** Makes a spreadsheet of texts, numbers and days. What people wrote is always text, never a formula. */

export type CellKind =
  | 'text'
  | 'title'
  | 'head'
  | 'figureHead'
  | 'day'
  | 'km'
  | 'time'
  | 'pace'
  | 'dayHead'
  | `zone${number}`

/**
 * Without a kind, a cell looks like `text`. Numbers must already be in spreadsheet units: days for
 * dates, fractions of a day for times and paces.
 */
export interface Cell {
  value?: string | number | null
  kind?: CellKind
}

export interface Row {
  cells: readonly Cell[]
  /** In points */
  height: number
}

export interface Sheet {
  name: string
  /** In letters */
  widths: readonly number[]
  rows: readonly Row[]
  /** How many rows at the top are merged into one cell each */
  merged: number
  /** The row with the filters, counted from 1 */
  filter?: number
}

// ---- Looks ----

const [INK, BRAND] = ['292D29', '255940']
const FONT = 'Microsoft YaHei'
const font = (color: string, size: number, isBold = false) =>
  `<font>${isBold ? '<b/>' : ''}<sz val="${size}"/><color rgb="FF${color}"/><name val="${FONT}"/></font>`

/**
 * The brackets let hours and minutes run on instead of starting again: 90000 seconds, stored as a
 * fraction of a day, show as 25:00:00, and a pace of 330 seconds as 5:30.
 */
const FORMATS = { day: 'yyyy-mm-dd', km: '0.0', time: '[h]:mm:ss', pace: '[m]:ss' }
/**
 * Lower ids are reserved for built-in formats. Counting from here, `day` is 164 and `pace` 167.
 */
const FIRST_FORMAT = 164
const formatId = (name: keyof typeof FORMATS) => FIRST_FORMAT + Object.keys(FORMATS).indexOf(name)

/**
 * `font` and `fill` are positions in the lists that `styles` writes: font 0 is for plain text, 1
 * for the title, 2 for heads.
 */
interface Look {
  font: number
  fill?: number
  format?: keyof typeof FORMATS
  /** By default texts are aligned left, numbers right. */
  align?: 'left' | 'right'
}
const HEAD = { font: 2, fill: 2 }
/**
 * Each named kind needs an entry here. The record is keyed by plain strings, so the compiler
 * doesn't report a missing one, and `styleOf` would then return -1.
 */
const LOOKS: Record<string, Look> = {
  text: { font: 0 },
  title: { font: 1 },
  head: HEAD,
  figureHead: { ...HEAD, align: 'right' },
  day: { font: 0, format: 'day', align: 'left' },
  km: { font: 0, format: 'km' },
  time: { font: 0, format: 'time' },
  pace: { font: 0, format: 'pace' },
  dayHead: { ...HEAD, format: 'day', align: 'left' },
}
const KINDS = Object.keys(LOOKS)
/**
 * The named looks come first and the zones follow. With nine looks, `dayHead` is style 8, `zone0`
 * is 9 and `zone3` is 12. `styles` must write its `cellXfs` in this order.
 */
const styleOf = (kind: CellKind = 'text') =>
  kind.startsWith('zone') ? KINDS.length + Number(kind.slice(4)) : KINDS.indexOf(kind)

const counted = (name: string, items: readonly string[]) =>
  `<${name} count="${items.length}">${items.join('')}</${name}>`

/**
 * `wrapText` is what makes the line breaks inside a cell show. Border 1 is the hairline below the
 * cell.
 */
const formatOf = ({ font, fill = 0, format, align }: Look) =>
  `<xf numFmtId="${format ? formatId(format) : 0}" fontId="${font}" fillId="${fill}" borderId="1" xfId="0" applyNumberFormat="1" applyFont="1" applyFill="1" applyBorder="1" applyAlignment="1"><alignment ${align ? `horizontal="${align}" ` : ''}vertical="top" wrapText="1"/></xf>`

/** `zoneColors`: six hex digits each; a cell of the kind `zone3` has the fourth colour. */
function styles(zoneColors: readonly string[]): string {
  const formats = Object.values(FORMATS).map(
    (code, index) => `<numFmt numFmtId="${FIRST_FORMAT + index}" formatCode="${code}"/>`,
  )
  // The zone fonts are appended after these three, so `zone3` uses font 6. A font added here moves
  // them along, since the offset is taken from the length.
  const fonts = [font(INK, 11), font(BRAND, 18, true), font(BRAND, 11, true)]
  const none = '<left/><right/><top/>'
  // The schema fixes the order of these elements. Spreadsheet programs reserve the first two
  // fills, none and gray125, so the colour of the heads has to be the third.
  return `<styleSheet xmlns="${MAIN}">${counted('numFmts', formats)}${counted('fonts', [
    ...fonts,
    ...zoneColors.map((color) => font(color, 11)),
  ])}${counted('fills', [
    '<fill><patternFill patternType="none"/></fill>',
    '<fill><patternFill patternType="gray125"/></fill>',
    '<fill><patternFill patternType="solid"><fgColor rgb="FFE5EEE7"/><bgColor indexed="64"/></patternFill></fill>',
  ])}${counted('borders', [
    `<border>${none}<bottom/><diagonal/></border>`,
    `<border>${none}<bottom style="hair"><color rgb="FFDDE3DD"/></bottom><diagonal/></border>`,
  ])}<cellStyleXfs count="1"><xf numFmtId="0" fontId="0" fillId="0" borderId="0"/></cellStyleXfs>${counted(
    'cellXfs',
    [
      ...Object.values(LOOKS).map(formatOf),
      ...zoneColors.map((_, index) => formatOf({ font: fonts.length + index })),
    ],
  )}<cellStyles count="1"><cellStyle name="Normal" xfId="0" builtinId="0"/></cellStyles></styleSheet>`
}

// ---- Sheets ----

const MAIN = 'http://schemas.openxmlformats.org/spreadsheetml/2006/main'
const RELATIONS = 'http://schemas.openxmlformats.org/officeDocument/2006/relationships'

/**
 * Works for single letters only, so a sheet can have at most 26 columns: 0 is A, 12 is M.
 */
const letter = (column: number) => String.fromCodePoint(65 + column)

/**
 * An empty cell is still written, because its style carries the background and border.
 */
function cell({ value, kind }: Cell, reference: string): string {
  const open = `<c r="${reference}" s="${styleOf(kind)}"`
  if (value === null || value === undefined || value === '') return `${open}/>`
  // NaN and infinity have no valid form as a cell value, so they leave the cell empty.
  if (typeof value === 'number') return Number.isFinite(value) ? `${open}><v>${value}</v></c>` : `${open}/>`
  const text = escapeHtml(validXmlText(value))
  // As an inline string, a text such as `=1+1` stays text, and no separate table of strings is
  // needed. `preserve` keeps spaces at the ends.
  return `${open} t="inlineStr"><is><t xml:space="preserve">${text}</t></is></c>`
}

function sheetText({ widths, rows, merged, filter }: Sheet): string {
  // The last column comes from `widths`, so there must be a width for each column: eight widths
  // make H the end of merges and filters.
  const last = letter(widths.length - 1)
  // The column heads stay in view along with the merged rows: with three merged, rows 1 to 4 are
  // frozen and scrolling starts at A5.
  const frozen = merged + 1
  const columns = widths.map(
    (width, index) => `<col min="${index + 1}" max="${index + 1}" width="${width}" customWidth="1"/>`,
  )
  const lines = rows.map(({ cells, height }, index) => {
    const row = index + 1
    const inRow = cells.map((content, column) => cell(content, letter(column) + row)).join('')
    return `<row r="${row}" ht="${height}" customHeight="1">${inRow}</row>`
  })
  // A merged range shows only its first cell, so the text of such a row belongs in column A.
  const merges = Array.from(
    { length: merged },
    (_, row) => `<mergeCell ref="A${row + 1}:${last}${row + 1}"/>`,
  )
  // Here too the order of elements is fixed: the filter comes after the data and before the
  // merges. `Math.max` keeps the filter's range valid when no row follows the heads. Printed, the
  // sheet is one page wide and as many high as it needs.
  return `<worksheet xmlns="${MAIN}"><sheetPr><pageSetUpPr fitToPage="1"/></sheetPr><sheetViews><sheetView showGridLines="0" workbookViewId="0"><pane ySplit="${frozen}" topLeftCell="A${frozen + 1}" activePane="bottomLeft" state="frozen"/></sheetView></sheetViews><sheetFormatPr defaultRowHeight="24"/><cols>${columns.join('')}</cols><sheetData>${lines.join('')}</sheetData>${
    filter ? `<autoFilter ref="A${filter}:${last}${Math.max(filter, rows.length)}"/>` : ''
  }${counted('mergeCells', merges)}<pageMargins left="0.25" right="0.25" top="0.4" bottom="0.4" header="0.2" footer="0.2"/><pageSetup paperSize="9" orientation="landscape" fitToWidth="1" fitToHeight="0"/></worksheet>`
}

// ---- The file ----

const TYPE = 'application/vnd.openxmlformats-officedocument.spreadsheetml.sheet'
const PACKAGE = 'http://schemas.openxmlformats.org/package/2006'

/**
 * Ids count from `rId1` in the order of the targets.
 */
const relations = (targets: readonly [kind: string, target: string][]) =>
  `<Relationships xmlns="${PACKAGE}/relationships">${targets
    .map(
      ([kind, target], index) =>
        `<Relationship Id="rId${index + 1}" Type="${RELATIONS}/${kind}" Target="${target}"/>`,
    )
    .join('')}</Relationships>`

/**
 * A sheet's position gives its file name, its `sheetId` and its relationship. Two sheets take
 * `rId1` and `rId2`, and the styles `rId3`; the styles must stay last in that list, or the sheets
 * would point to the wrong parts.
 */
export function workbook(sheets: readonly Sheet[], zoneColors: readonly string[]): Blob {
  const files = sheets.map((_, index) => `worksheets/sheet${index + 1}.xml`)
  const override = (file: string, kind: string) =>
    `<Override PartName="/xl/${file}" ContentType="application/vnd.openxmlformats-officedocument.spreadsheetml.${kind}+xml"/>`
  const parts: Record<string, string> = {
    '[Content_Types].xml': `<Types xmlns="${PACKAGE}/content-types"><Default Extension="rels" ContentType="application/vnd.openxmlformats-package.relationships+xml"/><Default Extension="xml" ContentType="application/xml"/>${override('workbook.xml', 'sheet.main')}${override('styles.xml', 'styles')}${files.map((file) => override(file, 'worksheet')).join('')}</Types>`,
    '_rels/.rels': relations([['officeDocument', 'xl/workbook.xml']]),
    'xl/workbook.xml': `<workbook xmlns="${MAIN}" xmlns:r="${RELATIONS}"><bookViews><workbookView/></bookViews><sheets>${sheets
      .map(({ name }, index) => `<sheet name="${name}" sheetId="${index + 1}" r:id="rId${index + 1}"/>`)
      .join('')}</sheets></workbook>`,
    'xl/_rels/workbook.xml.rels': relations([
      ...files.map((file): [string, string] => ['worksheet', file]),
      ['styles', 'styles.xml'],
    ]),
    'xl/styles.xml': styles(zoneColors),
    ...Object.fromEntries(sheets.map((sheet, index) => [`xl/${files[index]}`, sheetText(sheet)])),
  }
  // `strToU8` encodes as UTF-8, which matches the declaration put before each part.
  const packed = Object.entries(parts).map(([name, text]) => [
    name,
    strToU8(`<?xml version="1.0" encoding="UTF-8" standalone="yes"?>${text}`),
  ])
  return new Blob([zipSync(Object.fromEntries(packed)) as BlobPart], { type: TYPE })
}
