/** Draws PlantUML diagrams. The user may name another server, or none. */
export const PLANTUML_SERVER = "https://www.plantuml.com/plantuml"
