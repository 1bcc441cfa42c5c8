/** Our own steps of the build, for `vite.config.ts`. */
export { fewerFiles } from './chunks/fewerFiles'
export { filesOfPages } from './chunks/filesOfPages'
export { shortFileLists } from './chunks/shortFileLists'
export { onlyDrawnDiagrams } from './onlyDrawnDiagrams'
export { pdfEngineFiles } from './pdfEngineFiles'
export { purePieces } from './purePieces'
export { catalogFiles } from './texts/catalogFiles'
export { usedClassGroups } from './usedClassGroups'
