import { dirname } from 'node:path'
import { type Application, createApplication } from './application'
import { createChromiumRuntime } from './desktop-runtime/chromium-runtime'
import { createStartUp } from './start-up'
import { traceOf } from './system/error-text'
import { redact } from './system/redact'

// Built, this file lies two folders below the application's own.
const scriptsFolder = import.meta.dirname
const applicationFolder = dirname(dirname(scriptsFolder))

const runtime = createChromiumRuntime({ applicationFolder })
let application: Application
try {
  application = createApplication({ runtime, applicationFolder, scriptsFolder })
} catch (error) {
  // Most likely its folders cannot be created; without them there is no log that could tell.
  await runtime.errorBox('Vantorel Robotics', (error as Error).message)
  process.exit(1)
}

const { log } = application
log('main module loaded')

// An error in one corner of the shell must not leave an arm without the shell that can stop it.
process.on('uncaughtException', (error) => log(redact(`uncaughtException: ${traceOf(error)}`)))
process.on('unhandledRejection', (reason) => log(redact(`unhandledRejection: ${traceOf(reason)}`)))

if (!(await createStartUp(application).run())) process.exit(1)
