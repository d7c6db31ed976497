/*
 * Loads the global styles and starts the app, whose promise isn't awaited.
 */
import { bootstrapApp } from './shell/bootstrap'
import './ui/style.css'

void bootstrapApp()
