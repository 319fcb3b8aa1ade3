/** What the phone page frames gets the shell before its own first script. */
export const withShell = (page: string): string =>
  page.replace(/<head>/i, '<head><script src="/dev/shell/page-script.js"></script>');
