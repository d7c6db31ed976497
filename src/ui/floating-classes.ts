/** Shared by popups such as menus and selects */
export const popupClasses =
  'z-50 max-w-[calc(100vw-1rem)] rounded-md bg-popover shadow-float outline-none data-[state=open]:animate-menu-in'
export const popupRowClasses =
  'relative flex min-h-11 cursor-pointer items-center gap-3 px-4 py-1.5 text-base wrap-anywhere outline-none select-none data-[disabled]:pointer-events-none data-[disabled]:opacity-50 data-[highlighted]:bg-accent md:min-h-9 md:text-sm [&_svg]:shrink-0 [&_svg:not([class*=size-])]:size-4.5'

/** Above the on-screen keyboard: at the lower edge of a phone, in the middle of a wide screen. */
export const dialogClasses =
  'inset-x-0 bottom-[var(--app-keyboard-height,0px)] mx-auto flex w-full flex-col bg-popover shadow-float max-md:px-notch data-[state=closed]:animate-panel-out data-[state=open]:animate-panel-in md:top-(--app-visual-viewport-top,0px) md:my-auto md:h-fit md:w-[calc(100%-2rem-2*var(--spacing-notch))] md:rounded-xl md:pb-0'
export const sheetClasses =
  'max-h-[calc(var(--app-visual-viewport-height,100vh)-2rem-var(--app-safe-top))] rounded-t-xl pb-[env(safe-area-inset-bottom,0px)] max-md:max-w-none'
/** For the buttons below a dialog or panel. On the smallest phones, the gaps shrink, so that three fit beside each other. */
export const footClasses =
  'flex shrink-0 flex-wrap justify-end gap-2 px-5 py-3 max-[22rem]:gap-1 max-[22rem]:px-4'
