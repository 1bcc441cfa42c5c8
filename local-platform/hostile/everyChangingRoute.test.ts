import { attackRoutes } from './attackRoutes'

attackRoutes('PUT', 'PATCH', 'DELETE')
