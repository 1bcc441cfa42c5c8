/**
 * The page's dialogs, opened with `studio.panels.openDialog(name, props)`. Each takes `DialogProps` besides its own,
 * and is loaded when it is first opened.
 */
export const DIALOGS = {}
