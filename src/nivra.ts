// Nivra with the company's cloud.
import { cloudAddress } from './core/host/cloud.ts'
import { runProgram } from './program.ts'
import { macServer, serverSystem } from './shell/desktop/systems.ts'
import { endWith, userFolder } from './shell/folder.ts'

const { NIVRA_CLOUD = '', NIVRA_SHOP_SERVER: serverFolder } = process.env
/** To practise, any PC can be a Shop Server: this setting names the server's folder. */
const shopPlace = serverFolder ? { serverFolder, system: serverSystem() ?? macServer } : undefined
const start = async () => runProgram({ folder: userFolder(), server: cloudAddress(NIVRA_CLOUD), shopPlace })
start().then(() => process.exit(), endWith)
