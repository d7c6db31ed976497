import type { MarkdownElement, MarkdownNode } from './parse'

export const textOf = (node: MarkdownNode): string =>
  typeof node === 'string' ? node : node.tag === 'br' ? ' ' : node.children.map(textOf).join('')

const elementsIn = ({ children }: MarkdownElement) => children.filter((child) => typeof child !== 'string')

/** The cells of each row of a table, its head first */
export const rowsOf = (table: MarkdownElement) =>
  elementsIn(table).flatMap((part) => elementsIn(part).map((row) => elementsIn(row)))

/** Returns the same element if no child has changed, so that it isn't rendered again. */
export const withChildren = (element: MarkdownElement, children: readonly MarkdownNode[]): MarkdownElement =>
  children.length === element.children.length && children.every((child, at) => child === element.children[at])
    ? element
    : { ...element, children }
