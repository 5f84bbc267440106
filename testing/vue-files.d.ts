/** Components are checked with the application; tests see only that they are there. */
declare module "*.vue"
