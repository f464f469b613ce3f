import { dirname } from 'node:path'
import { createApplication } from './application'
import { createChromiumRuntime } from './desktop-runtime/chromium-runtime'
import { createStartUp } from './start-up'

// Built, this file lies two folders below the application's own.
const scriptsFolder = import.meta.dirname
const applicationFolder = dirname(dirname(scriptsFolder))

const runtime = createChromiumRuntime({ applicationFolder })
const application = createApplication({ runtime, applicationFolder, scriptsFolder })
const { log } = application
log('main module loaded')

// An error in one corner of the shell must not leave an arm without the shell that can stop it.
const trace = (error: unknown) => (error instanceof Error && error.stack) || String(error)
process.on('uncaughtException', (error) => log(`uncaughtException: ${trace(error)}`))
process.on('unhandledRejection', (reason) => log(`unhandledRejection: ${trace(reason)}`))

if (!(await createStartUp(application).run())) process.exit(1)
