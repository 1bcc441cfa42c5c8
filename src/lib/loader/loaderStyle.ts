/** One style sheet for the splash in the page shell and the loaders of the application. */
export const LOADER_STYLE = ''
