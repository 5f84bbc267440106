/**
 * Declares the type of the plugin publisher for callers in TypeScript.
 */
export function publishPlugin(root: string, packageFolder: string): Promise<void>
