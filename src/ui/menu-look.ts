/** Menus, selects and popovers are the same slip of paper with the same rows. */
export const slipLook =
  'z-50 rounded-md bg-popover shadow-float outline-none data-[state=open]:animate-menu-in'
export const rowLook =
  'relative flex h-11 cursor-pointer items-center gap-3 px-4 text-base outline-none select-none data-[disabled]:pointer-events-none data-[disabled]:opacity-50 data-[highlighted]:bg-accent md:h-9 md:text-sm [&_svg]:shrink-0 [&_svg:not([class*=size-])]:size-4.5'
