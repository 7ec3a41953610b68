// Nivra with the company's cloud.
import { cloudAddress } from './core/host/cloud.ts'
import { runProgram } from './program.ts'
import { macServer, serverSystem } from './shell/desktop/systems.ts'
import { endWith, userFolder } from './shell/folder.ts'

const { NIVRA_CLOUD = '', NIVRA_SHOP_SERVER: serverFolder } = process.env
/** Where one is practised, there is a Shop Server on any PC, in a folder of its own. */
const shopPlace = serverFolder ? { serverFolder, system: serverSystem() ?? macServer } : undefined
const start = async () => runProgram({ folder: userFolder(), server: cloudAddress(NIVRA_CLOUD), shopPlace })
start().then(() => process.exit(), endWith)
