import type { IncomingMessage, Server, ServerResponse } from 'node:http'

/** Where the web application's pages come from: the built folder, or Vite while developing. */
export interface PageSource {
  /** The index page as the browser will get it, or null when nothing has been built yet. */
  indexPage: (url: string) => Promise<string | null>
  /** The folder that holds the build's files; none while Vite serves them. */
  folder?: string
  /** Answers files before the platform sees the request, or passes the request on. */
  middleware?: (request: IncomingMessage, response: ServerResponse, next: () => void) => void
  close?: () => Promise<void>
}

/** Makes the page source once the web server exists, for Vite sends its updates through that server. */
export type OpenPageSource = (server: Server) => Promise<PageSource>
