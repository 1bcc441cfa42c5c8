/** Whether the pages for those who build ("/__kit") are part of this build. Written in by vite.config.ts. */
declare const __DEV_PAGES__: boolean
