/**
 * Lets TypeScript accept the import of this untyped worker module.
 */
declare module 'pdfjs-dist/legacy/build/pdf.worker.mjs'
