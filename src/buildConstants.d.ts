/** Whether the pages for those who build ("/__kit") are part of this build. Written in by vite.config.ts. */
declare const __DEV_PAGES__: boolean

/** Where the build put each language's catalog. */
declare const __CATALOG_ADDRESSES__: Readonly<Record<string, string>>
