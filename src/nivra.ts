// Nivra with the company's cloud.
import { cloudAddress } from './core/host/cloud.ts'
import { runProgram } from './program.ts'
import { endWith, userFolder } from './shell/folder.ts'

const start = async () => runProgram({ folder: userFolder(), server: cloudAddress(process.env.NIVRA_CLOUD ?? '') })
start().then(() => process.exit(), endWith)
