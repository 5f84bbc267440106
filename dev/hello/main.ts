// Marks the page's heading as ready once this script runs.
document.querySelector("h1")!.dataset.ready = "yes"
