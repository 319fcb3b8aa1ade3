/** The JSX runtime as island scripts see it: the one that the page has loaded already. */
const { jsx, jsxs, Fragment } = window.View!;

export { Fragment, jsx, jsxs };
