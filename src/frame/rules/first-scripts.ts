/** True on a PC that only serves as a counter. It is one only for its own company: a client who is opened there from a console has all pages. */
const isCounter = `localStorage.nivra_pos_only_mode==='1'&&!/"client":\\{/.test(document.documentElement.dataset.told)`
/** Scripts that run before a page is drawn, by the page's name. On a PC that only serves as a counter, Home gives way to the Sales page, which has no menus. */
export const firstScripts: Record<string, string> = {
  home: `if(${isCounter}){document.documentElement.hidden=true;location.replace('/billing')}`,
  billing: `if(${isCounter})document.documentElement.classList.add('nivra-pos-only')`,
}
