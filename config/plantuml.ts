/** Draws PlantUML diagrams. The user may name another server, and switch these diagrams off. */
export const PLANTUML_SERVER = "https://www.plantuml.com/plantuml"
