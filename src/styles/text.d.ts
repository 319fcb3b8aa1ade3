/** Style sheets that a script brings along. */
declare module '*.css' {
  const text: string;
  export default text;
}
