// Lets restaurants and hotels make products of their printed menu; for others nothing of this loads.
import { productMaster } from '../../masters/page/product-master.ts'
import { ask } from '../../toolkit/page/ask.ts'
import { orgTypes } from '../../toolkit/rules/screens.ts'

productMaster.on(async master => {
  const { org_type } = await ask('getOrganisation')
  if ([orgTypes.hotel, orgTypes.restaurant].includes(Number(org_type))) await (await import('./menu-tools.ts')).addMenuTools(master)
})
