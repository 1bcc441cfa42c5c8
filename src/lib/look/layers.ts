/**
 * The stacking order of everything that floats above a page. A new floating surface takes a layer from here.
 * Lists and menus opened inside a dialog are rendered inside that dialog, so there they only compete with each other.
 */
export const LAYERS = {
  popover: 50,
  drawer: 50,
  menu: 80,
  dialog: 100,
  selectList: 200,
  studioDialogOverlay: 250,
  studioDialog: 251,
  tooltip: 99999,
} as const

export type LayerName = keyof typeof LAYERS

/** The same table as class names, written out so that the style build finds them. */
export const LAYER_CLASSES: { readonly [Name in LayerName]: `z-${(typeof LAYERS)[Name]}` } = {
  popover: 'z-50',
  drawer: 'z-50',
  menu: 'z-80',
  dialog: 'z-100',
  selectList: 'z-200',
  studioDialogOverlay: 'z-250',
  studioDialog: 'z-251',
  tooltip: 'z-99999',
}
