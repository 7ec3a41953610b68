/** The counter is its own company's. Who opens a client from a console on that PC comes to work in all of it. */
const isCounter = `localStorage.nivra_pos_only_mode==='1'&&!/"client":\\{/.test(document.documentElement.dataset.told)`
/** What decides before a page is drawn what it shows: a PC that is a counter only never sees Home, nor the menus of the Sales page. */
export const firstScripts: Record<string, string> = {
  home: `if(${isCounter}){document.documentElement.hidden=true;location.replace('/billing')}`,
  billing: `if(${isCounter})document.documentElement.classList.add('nivra-pos-only')`,
}
