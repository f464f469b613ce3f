/**
 * English texts for a camera picture that is absent or still starting; the connecting and waiting
 * stages have a title and a body, the handoff only a body, and collection and run only a title.
 */
export const preview = {
  'preview.noPicture': 'No picture',
  'preview.startup.collectionTitle': 'Starting collection',
  'preview.startup.connectingBody': 'Establishing the live video connection…',
  'preview.startup.connectingTitle': 'Connecting cameras',
  'preview.startup.handoffBody': 'Switching camera ownership. Live video will resume automatically.',
  'preview.startup.runTitle': 'Starting run',
  'preview.startup.waitingBody': 'Waiting for the first live frame…',
  'preview.startup.waitingTitle': 'Cameras connected',
} as const
