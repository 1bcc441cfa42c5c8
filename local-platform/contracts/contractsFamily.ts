/*
 * Connects the contracts service to the platform: its routes, its handlers for postponed work, and
 * its samples. Routes mounted directly on `api` stay outside the `/contracts-v1` scope, while
 * those in `ROUTES` share the body parser and hooks of that scope. Late invitations and final PDFs
 * are queued elsewhere as due work and come back here to be carried out.
 */
import type { FastifyRequest } from 'fastify'
import { readInTurn } from '../ground/http/answerInTurns'
import type { Family } from '../platform'
import { inviteLate, LATE_INVITATION } from './copies/changeCopy'
import { copyChangeRoutes } from './copies/copyChangeRoutes'
import { copyReadRoutes } from './copies/copyReadRoutes'
import { FINAL_PDF } from './copies/copyRecord'
import { stopWritingPdfs, writeFinalPdf } from './copies/signedPdfs'
import { earlierContractRoutes } from './earlier/earlierContractRoutes'
import { contractElementRoutes } from './element/contractElementRoutes'
import { libraryRoutes } from './library/libraryRoutes'
import { tellRoomsOfContracts } from './live/contractShareHandlers'
import { liveRoutes } from './live/liveRoutes'
import { viewerProposalRoute } from './live/proposals'
import { savedSignatureRoutes } from './saved-signatures/savedSignatureRoutes'
import { inviteSigners } from './sending/dispatch'
import { sendRoutes } from './sending/sendRoutes'
import { hostSignRoutes } from './signing/hostSignRoutes'
import { linkRoutes } from './signing/linkRoutes'

/** Below `/api/contracts-v1`. */
const ROUTES = [
  libraryRoutes,
  copyReadRoutes,
  copyChangeRoutes,
  sendRoutes,
  linkRoutes,
  hostSignRoutes,
  liveRoutes,
]

/** Uploads are the bare bytes of a file. */
const UPLOAD_TYPES = ['application/pdf', 'image/png', 'application/octet-stream']

/** Templates, their sent copies, and every road by which those are signed. */
export const contractsFamily: Family = {
  routes(api, platform) {
    savedSignatureRoutes(api, platform)
    contractElementRoutes(api, platform)
    earlierContractRoutes(api, platform)
    viewerProposalRoute(api, platform)
    tellRoomsOfContracts(platform)
    inviteSigners(platform)
    // `changeCopy` queues these two kinds of work; the handlers get back the data that was stored
    // with them.
    platform.due.handle(LATE_INVITATION, (late) => inviteLate(platform, late))
    platform.due.handle(FINAL_PDF, ({ copyId }) => writeFinalPdf(platform, copyId))
    // Fastify keeps a parser and hooks within the plugin that adds them, so the raw upload types
    // and `no-store` do not reach the routes mounted above.
    void api.register(
      async (contracts) => {
        contracts.addContentTypeParser(
          UPLOAD_TYPES,
          { parseAs: 'buffer' },
          async (request: FastifyRequest, bytes: Buffer) => readInTurn(request, () => bytes),
        )
        contracts.addHook('onRequest', async (_, reply) => void reply.header('Cache-Control', 'no-store'))
        contracts.addHook('onClose', async () => stopWritingPdfs(platform))
        // Mounted after the hooks, so that they apply to all of these routes.
        for (const mount of ROUTES) mount(contracts, platform)
      },
      { prefix: '/contracts-v1' },
    )
  },

  async seed(platform, { hostId, isForChecks }) {
    // The PDF library loads only for those who need samples.
    if (!isForChecks) return
    await (await import('./samples/seedContracts')).seedContracts(platform, hostId)
    await (await import('./earlier/seedEarlierContracts')).seedEarlierContracts(platform, hostId)
  },
}
