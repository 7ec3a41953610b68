/** What decides before a page is drawn what it shows: a PC that is a counter only never sees Home, nor the menus of the Sales page. */
export const firstScripts: Record<string, string> = {
  home: "if(localStorage.nivra_pos_only_mode==='1'){document.documentElement.hidden=true;location.replace('/billing')}",
  billing: "if(localStorage.nivra_pos_only_mode==='1')document.documentElement.classList.add('nivra-pos-only')",
}
