import { clsx, type ClassValue } from 'clsx'
import { extendTailwindMerge } from 'tailwind-merge'

const merge = extendTailwindMerge({
  extend: { classGroups: { 'font-size': [{ text: ['total', 'hero'] }] } },
})

/** Joins class names; of two that conflict the later one wins, so a caller's class beats a built-in one. */
export const cn = (...classes: ClassValue[]) => merge(clsx(classes))
